import type { Tone } from '@/components/ui/Label'
import { TABLE_STATUS_META } from '@/constants/tables'
import type { Table, TableStatus } from '@/types/table'

export const UNASSIGNED = '__unassigned__'

export const tablesOn = <Row extends Table>(floorId: string, tables: readonly Row[]): Row[] =>
  tables.filter(({ floor_id }) => (floor_id ?? UNASSIGNED) === floorId)

export const seatsWord = (seats: number) => (seats === 1 ? 'seat' : 'seats')

/** For texts: the colours of dots and borders are too light to be read on white. */
const TONES: Record<TableStatus, Tone> = {
  available: 'success',
  occupied: 'danger',
  reserved: 'warning',
  inactive: 'muted',
}

const isTableStatus = (status: string): status is TableStatus => Object.keys(TONES).includes(status)

/** A status that another client wrote is drawn as available, in grey. */
export function lookOf(stored: string) {
  const [status, colored] = isTableStatus(stored) ? [stored, stored] : (['available', 'inactive'] as const)
  const { color, tint } = TABLE_STATUS_META[colored]
  return { status, label: TABLE_STATUS_META[status].label, color, tint, tone: TONES[colored] }
}
