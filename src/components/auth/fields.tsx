import { AnimatedInput, type AnimatedInputProps } from '@/components/ui/AnimatedInput'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useAuth } from '@/hooks/useAuth'

/** Keeps a line free for its message: leaving the field must not move the button from under the finger. */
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
