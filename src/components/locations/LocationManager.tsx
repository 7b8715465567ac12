import { useState } from 'react'

import type { Location } from '@/types/location'

import { CreateEditLocationModal } from './CreateEditLocationModal'
import { LocationManagementModal } from './LocationManagementModal'

/**
 * The list of locations and the form that it leads to. Mounted only while it is open.
 * The list stays beneath the form: opened anew after a save, it would cover the save's alert.
 */
export function LocationManager({ onClose }: { onClose: () => void }) {
  const [form, setForm] = useState<{ location: Location | null } | null>(null)
  return (
    <>
      <LocationManagementModal
        onClose={onClose}
        onCreateLocation={() => setForm({ location: null })}
        onEditLocation={(location) => setForm({ location })}
      />
      {form && (
        <CreateEditLocationModal location={form.location} onSuccess={() => setForm(null)} onClose={onClose} />
      )}
    </>
  )
}
