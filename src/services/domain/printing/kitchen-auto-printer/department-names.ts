import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import { withTimeLimit } from '@/utils/time'

import { type KitchenPrintLine, NO_DEPARTMENT } from './lines'

/** A heading is not worth keeping the kitchen waiting for. */
const PATIENCE_MS = 2000

async function fetchNames(ids: string[]): Promise<Map<string, string>> {
  try {
    const read = supabase.from('pos_departments').select('id, name').in('id', ids)
    const { data, error } = await withTimeLimit(read, PATIENCE_MS, () => ({
      data: null,
      error: 'No answer in time',
    }))
    if (error) console.warn('[KitchenAutoPrinter] Failed to resolve department names:', error)
    return new Map(data?.map(({ id, name }) => [id, name ?? '']))
  } catch (error) {
    console.warn('[KitchenAutoPrinter] Error during department name resolution:', error)
    return new Map()
  }
}

/** Asks the backend for the names that neither the catalog nor the lines know. */
export async function withDepartmentNames(lines: KitchenPrintLine[]): Promise<KitchenPrintLine[]> {
  const nameless = lines.filter((line) => line.departmentId !== NO_DEPARTMENT && !line.departmentName.trim())
  if (nameless.length === 0 || !(await mayBeOnline())) return lines
  const names = await fetchNames([...new Set(nameless.map((line) => line.departmentId))])
  return lines.map((line) => ({
    ...line,
    departmentName: names.get(line.departmentId) ?? line.departmentName,
  }))
}
