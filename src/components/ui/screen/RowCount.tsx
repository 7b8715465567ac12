import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'

/** How many rows a list has, where the detail of one will be. */
export function RowCount({ count, one, many }: { count: number; one: string; many: string }) {
  return (
    <Column gap="xs">
      <Label kind="display" center>
        {count}
      </Label>
      <Label tone="muted" center>
        {count === 1 ? one : many}
      </Label>
    </Column>
  )
}
