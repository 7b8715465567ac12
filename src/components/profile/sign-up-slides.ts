import type { GlyphName } from '@/components/ui/glyph'

export interface SignUpSlide {
  id: string
  title: string
  description: string
  fieldName: 'username' | 'mobileNumber' | 'businessName'
  icon: GlyphName
  placeholder: string
  keyboardType?: 'default' | 'phone-pad'
  validationRules: {
    required: string
    minLength?: { value: number; message: string }
    pattern?: { value: RegExp; message: string }
  }
}

/** No screen presents this deck: the profile wizard asks for these values, by rules of its own. */
export const signUpDataslide: SignUpSlide[] = [
  {
    id: '1',
    title: "What's your name?",
    description: 'Please enter your full name',
    fieldName: 'username',
    icon: 'person-outline',
    placeholder: 'Enter your full name',
    keyboardType: 'default',
    validationRules: {
      required: 'Full name is required',
      minLength: { value: 3, message: 'Name must be at least 3 characters' },
    },
  },
  {
    id: '2',
    title: 'Your Phone Number',
    description: 'Please enter your mobile number',
    fieldName: 'mobileNumber',
    icon: 'call-outline',
    placeholder: '0740000000',
    keyboardType: 'phone-pad',
    validationRules: {
      required: 'Mobile number is required',
      pattern: { value: /^[0-9]{10}$/, message: 'Please enter a valid 10-digit mobile number' },
    },
  },
  {
    id: '3',
    title: 'Your Business',
    description: "What's the name of your business?",
    fieldName: 'businessName',
    icon: 'business-outline',
    placeholder: 'Enter your business name',
    keyboardType: 'default',
    validationRules: { required: 'Business name is required' },
  },
]
