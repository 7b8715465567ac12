/*
 * Fixed labels, colours and choices for the status and shape of a table, checked against the table
 * types at compile time.
 */
import type { ManualTableStatus, TableShape, TableStatus } from '@/types/table'

/**
 * The compiler demands an entry for each `TableStatus`. A `tint` is its `color` at 14 or 16
 * percent opacity.
 */
export const TABLE_STATUS_META = {
  available: { label: 'Available', color: '#22C55E', tint: 'rgba(34, 197, 94, 0.14)' },
  occupied: { label: 'Occupied', color: '#EF4444', tint: 'rgba(239, 68, 68, 0.14)' },
  reserved: { label: 'Reserved', color: '#F59E0B', tint: 'rgba(245, 158, 11, 0.16)' },
  inactive: { label: 'Inactive', color: '#9CA3AF', tint: 'rgba(156, 163, 175, 0.16)' },
} as const satisfies Record<TableStatus, object>

/**
 * Leaves out `occupied`.
 */
export const MANUAL_STATUS_OPTIONS: readonly ManualTableStatus[] = ['available', 'reserved', 'inactive']

export const TABLE_SHAPE_OPTIONS = [
  { value: 'square', label: 'Square', icon: 'square-outline' },
  { value: 'round', label: 'Round', icon: 'ellipse-outline' },
  { value: 'rectangle', label: 'Rectangle', icon: 'tablet-landscape-outline' },
] as const satisfies readonly { value: TableShape; label: string; icon: string }[]
