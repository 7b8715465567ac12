/*
 * Stacks the report modals, which slide in from the bottom.
 */
import { RouteStack } from '@/components/navigation/RouteStack'

export default function ReportModalsLayout() {
  return <RouteStack common={{ presentation: 'modal', animation: 'slide_from_bottom' }} />
}
