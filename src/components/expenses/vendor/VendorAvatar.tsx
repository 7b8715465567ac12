/*
 * Shows a square avatar with the first two characters in capitals: "Dairy" gives "DA".
 */
import { Avatar } from '@/components/ui/Avatar'

export function VendorAvatar({ name, size }: { name: string; size?: number }) {
  return <Avatar square size={size} name={name} initials={name.slice(0, 2).toUpperCase()} />
}
