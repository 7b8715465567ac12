import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { takePendingPicture } from '@/services/platform/device/pictures'
import { useHasPermission } from '@/store/useTeamStore'

import { CreateItemForm } from './item/create/CreateItemForm'
import { EditItemForm } from './item/edit/EditItemForm'
import { findInterruptedForm, forgetInterruptedForm, type InterruptedForm } from './item/interrupted-form'

/** With the picture that the camera took meanwhile, if it took one. */
async function withPicture(form: InterruptedForm): Promise<InterruptedForm> {
  const pickedFile = await takePendingPicture().catch((error: unknown) => {
    console.error('[InterruptedItemForm] The picture is lost:', error)
    return null
  })
  if (!pickedFile) return form
  const tile = { ...form.values.tile, imageUri: pickedFile.uri, color: null, pickedFile }
  return { ...form, values: { ...form.values, tile } }
}

/** Android may end the app behind the camera. Brings the item's form back once the register is open again. */
export function InterruptedItemForm({ isPinDue }: { isPinDue: boolean }) {
  const [left] = useState(findInterruptedForm)
  const isBack = useRef(false)
  const [form, setForm] = useState<InterruptedForm | null>(null)
  const hasPermission = useHasPermission()

  const goOn = useEffectEvent(async (interrupted: InterruptedForm) => {
    isBack.current = true
    forgetInterruptedForm()
    if (hasPermission('inventory', interrupted.opened ? 'update' : 'create'))
      setForm(await withPicture(interrupted))
  })
  useEffect(() => {
    if (left && !isPinDue && !isBack.current) void goOn(left)
  }, [left, isPinDue])

  if (!form) return null
  const close = () => setForm(null)
  const common = { isRoute: false, interrupted: form, onSaved: close, onClose: close }
  return form.opened ? <EditItemForm {...common} item={form.opened} /> : <CreateItemForm {...common} />
}
