import { useState } from 'react'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { QueryList } from '@/components/ui/list/QueryList'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { countries, type Country } from '@/constants/countries'

import { Flag } from './Flag'

const NONE_FOUND = { title: 'No countries found' }

/** Spaces count: " tan" is a later word's beginning. */
const listMatches = (search: string) =>
  search.trim()
    ? countries.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase()))
    : countries

interface CountrySelectionModalProps {
  visible: boolean
  onClose: () => void
  onSelectCountry: (country: Country) => void
}

/** Keeps its search until a country is chosen. */
export function CountrySelectionModal({ visible, onClose, onSelectCountry }: CountrySelectionModalProps) {
  const [search, setSearch] = useState('')

  function handleSelectCountry(country: Country) {
    onSelectCountry(country)
    setSearch('')
    onClose()
  }

  return (
    <CenteredModalSheet closesAtTap visible={visible} size="compact" title="Select country" onClose={onClose}>
      <QueryList
        rows={listMatches(search)}
        keyOf={({ id }) => id}
        search={{ value: search, onChange: setSearch, noMatch: NONE_FOUND }}
        empty={NONE_FOUND}
        renderRow={(country) => (
          <SettingRow
            title={country.name}
            leading={<Flag code={country.flag} />}
            trailing={false}
            onPress={() => handleSelectCountry(country)}
          />
        )}
      />
    </CenteredModalSheet>
  )
}
