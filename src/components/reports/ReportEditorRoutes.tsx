import { IncompleteRoute } from '@/components/ui/screen/IncompleteRoute'

// The reports open these editors in place, and take what was chosen from them.

export const CustomizeReportRoute = () => (
  <IncompleteRoute
    title="Customize report"
    missing="No report to customize"
    hint='The reports have it under "Filter".'
  />
)

export const TimePickerRoute = () => (
  <IncompleteRoute
    title="Select time"
    missing="Nothing to set a time for"
    hint='The reports have it under "Filter".'
  />
)
