import { useState } from 'react'

import type { Location } from '@/types/location'

import { CreateEditLocationModal } from './CreateEditLocationModal'
import { LocationManagementModal } from './LocationManagementModal'

/** The list of locations and the form that it leads to, one at a time. Mounted only while it is open. */
export function LocationManager({ onClose }: { onClose: () => void }) {
  const [form, setForm] = useState<{ location: Location | null } | null>(null)
  if (form) {
    return (
      <CreateEditLocationModal location={form.location} onSuccess={() => setForm(null)} onClose={onClose} />
    )
  }
  return (
    <LocationManagementModal
      onClose={onClose}
      onCreateLocation={() => setForm({ location: null })}
      onEditLocation={(location) => setForm({ location })}
    />
  )
}
