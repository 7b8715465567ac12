import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { QueryList } from '@/components/ui/list/QueryList'
import { COUNTRY_CODES } from '@/services/domain/customer-service/phone-numbers'

interface CountryCodePickerProps {
  /** May be missing in the list. */
  selectedCountryCode: string
  onSelect: (code: string) => void
}

const NO_MATCH = { title: 'No matching country codes found' }

const matchingCodes = (search: string) =>
  COUNTRY_CODES.filter(
    ({ code, country }) =>
      !search.trim() || country.toLowerCase().includes(search.toLowerCase()) || code.includes(search),
  )

/** Closed without a choice, it keeps its search. */
export function CountryCodePicker({ selectedCountryCode, onSelect }: CountryCodePickerProps) {
  const [isOpen, setOpen] = useState(false)
  const [search, setSearch] = useState('')

  function select(code: string) {
    onSelect(code)
    setOpen(false)
    setSearch('')
  }

  return (
    <>
      <Button
        compact
        variant="text"
        label={selectedCountryCode}
        accessibilityLabel={`Country code, ${selectedCountryCode}`}
        icon="chevron-down"
        iconPosition="right"
        style={{ paddingHorizontal: 0 }}
        onPress={() => setOpen(true)}
      />
      {isOpen && (
        <CenteredModalSheet visible size="compact" title="Select Country Code" onClose={() => setOpen(false)}>
          <QueryList
            rows={matchingCodes(search)}
            keyOf={({ code }) => code}
            search={{
              placeholder: 'Search country or code',
              value: search,
              onChange: setSearch,
              noMatch: NO_MATCH,
            }}
            empty={NO_MATCH}
            renderRow={({ code, country }) => (
              <CheckRow
                role="radio"
                title={country}
                value={code}
                isChecked={code === selectedCountryCode}
                isSelected={code === selectedCountryCode}
                onPress={() => select(code)}
              />
            )}
          />
        </CenteredModalSheet>
      )}
    </>
  )
}
