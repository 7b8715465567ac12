import type { ReactNode } from 'react'

import { TextField, type TextFieldProps } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { IconButton } from '@/components/ui/IconButton'

export interface SearchBoxProps extends TextFieldProps {
  value: string
  onChangeText: (text: string) => void
  /** At its right end: a bare icon button. */
  action?: ReactNode
}

export function SearchBox({ placeholder = 'Search', action, ...input }: SearchBoxProps) {
  return (
    <TextField
      {...input}
      placeholder={placeholder}
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="search"
      prefix={<Icon name="search" tone="muted" />}
      suffix={
        <>
          {input.value ? (
            <IconButton
              bare
              icon="close-circle"
              tone="muted"
              label="Clear search"
              onPress={() => input.onChangeText('')}
            />
          ) : null}
          {action}
        </>
      }
    />
  )
}
