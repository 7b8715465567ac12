import { TextField } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { IconButton } from '@/components/ui/IconButton'

interface SearchBoxProps {
  value: string
  onChangeText: (text: string) => void
  placeholder?: string
  autoFocus?: boolean
}

export function SearchBox({ placeholder = 'Search', ...input }: SearchBoxProps) {
  return (
    <TextField
      {...input}
      placeholder={placeholder}
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="search"
      prefix={<Icon name="search" tone="muted" />}
      suffix={
        input.value ? (
          <IconButton
            bare
            icon="close-circle"
            tone="muted"
            label="Clear search"
            onPress={() => input.onChangeText('')}
          />
        ) : null
      }
    />
  )
}
