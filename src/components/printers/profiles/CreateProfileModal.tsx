/*
 * Collects the name, tasks and kitchen settings of a new printer profile and adds it to the
 * profiles store. One form holds all the values. The sheets for departments and ticket options get
 * the current values, and their choices are written back when they are saved there. The store is
 * not touched until the user saves the whole form, so closing it earlier leaves no half-made
 * profile.
 */
import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'

import { SelectDepartmentsModal } from './SelectDepartmentsModal'
import { TaskRows } from './TaskRows'
import { functionOf } from './tasks'
import { InPersonTicketOptionsCreateModal } from './ticket-options'

/**
 * Serves as the starting values and, through typeof, as the type that handleSave receives. The
 * cast is needed because a bare empty array says nothing about its elements. With all tasks off,
 * the form cannot be saved as it opens.
 */
const NEW_PROFILE = {
  name: '',
  capabilities: { receipts: false, in_person_order_tickets: false, bill_printing: false },
  departmentIds: [] as string[],
  layout: {
    singleItemPerTicket: false,
    combineIdenticalItems: true,
    printKitchenNames: true,
    removeTopMargin: false,
  },
}

/**
 * setValue does not mark a field as changed unless asked, so without this, edits made through rows
 * and sheets would not count as changes to the form.
 */
const AS_CHANGE = { shouldDirty: true }

/**
 * Reads the store through getState because it runs on a tap, outside rendering, and needs no
 * subscription.
 */
function handleSave({ name, capabilities, departmentIds, layout }: typeof NEW_PROFILE) {
  const { addProfile, assignDepartments } = usePrinterProfilesStore.getState()
  // Made here and not left to the store, since both calls below need the same id.
  const id = `profile-${Date.now()}`
  // The profile starts enabled but without a printer, and layout is spread into options beside the
  // departments.
  addProfile({
    id,
    name: name.trim(),
    function: functionOf(capabilities),
    enabled: true,
    assignedPrinterId: null,
    options: { departmentIds, ...layout },
    capabilities,
  })
  assignDepartments(id, departmentIds)
}

export function CreateProfileModal({ onClose }: { onClose: () => void }) {
  const form = useForm({ defaultValues: NEW_PROFILE })
  const { control, setValue } = form
  // Watching makes the sheet render again at each change, which keeps the save check, the rows and
  // the department count current.
  const [name, capabilities, departmentIds, layout] = useWatch({
    control,
    name: ['name', 'capabilities', 'departmentIds', 'layout'],
  })
  // One value for both sheets, so they cannot be open together.
  const [sheet, setSheet] = useState<'departments' | 'options' | null>(null)
  const closeSheet = () => setSheet(null)
  // A name of spaces trims to an empty string and counts as missing. One task that is on is
  // enough: "Bar" with receipts on can be saved, "Bar" with all three off cannot.
  const isComplete = name.trim() && Object.values(capabilities).includes(true)

  // A switched task replaces the whole capabilities object, with the other flags copied over. The
  // kitchen section shows just while order tickets are on, but hiding it does not clear its
  // values, so they are back when the task is switched on again.
  return (
    <FormSheet
      form={form}
      title="New Printer Profile"
      saveLabel="Create"
      cannotSave={!isComplete && 'Enter a name and switch on at least one printing task.'}
      onSave={handleSave}
      onClose={onClose}
    >
      <Section title="PROFILE NAME">
        <FormField
          control={control}
          name="name"
          autoFocus
          accessibilityLabel="Profile name"
          placeholder="e.g., Kitchen Printer, Front Counter"
        />
      </Section>
      <TaskRows
        withSubtitles
        capabilities={capabilities}
        onChange={(flag, isOn) => setValue('capabilities', { ...capabilities, [flag]: isOn }, AS_CHANGE)}
      />
      {capabilities.in_person_order_tickets && (
        <Section rows title="KITCHEN SETTINGS">
          <SettingRow
            title="Departments"
            subtitle={
              departmentIds.length > 0 ? `${departmentIds.length} selected` : 'No departments assigned'
            }
            onPress={() => setSheet('departments')}
          />
          <SettingRow
            title="Ticket Options"
            subtitle="Printing behavior"
            onPress={() => setSheet('options')}
          />
        </Section>
      )}
      {sheet === 'departments' && (
        <SelectDepartmentsModal
          selectedIds={departmentIds}
          onSave={(chosen) => {
            // Written before the sheet closes. Closing it without saving skips this line, and the
            // earlier choice stays.
            setValue('departmentIds', chosen, AS_CHANGE)
            closeSheet()
          }}
          onClose={closeSheet}
        />
      )}
      {sheet === 'options' && (
        <InPersonTicketOptionsCreateModal
          initialOptions={layout}
          onSave={(options) => {
            // Replaces the whole layout, so the sheet has to hand back all of its options and not
            // just the changed ones.
            setValue('layout', options, AS_CHANGE)
            closeSheet()
          }}
          onClose={closeSheet}
        />
      )}
    </FormSheet>
  )
}
