import { AnimatedInput, type AnimatedInputProps } from '@/components/ui/AnimatedInput'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useAuth } from '@/hooks/useAuth'

/** Leaving the field may show a message. It has a free line, so that the button being pressed does not move. */
function AuthField(input: AnimatedInputProps) {
  const room = { minHeight: useIsTablet() ? 92 : 80, marginBottom: 2 }
  return <AnimatedInput autoCapitalize="none" autoCorrect={false} containerStyle={room} {...input} />
}

export function EmailField(input: AnimatedInputProps) {
  return <AuthField keyboardType="email-address" autoComplete="username" {...input} />
}

export function PasswordField(input: AnimatedInputProps) {
  const { showPassword, handleShowPassword } = useAuth()
  return (
    <AuthField
      secureTextEntry={!showPassword}
      autoComplete="new-password"
      rightIcon={showPassword ? 'eye-off' : 'eye'}
      onRightIconPress={handleShowPassword}
      {...input}
    />
  )
}
