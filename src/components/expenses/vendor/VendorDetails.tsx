/*
 * Shows a vendor's name and contact details for reading, with a footer button that leaves the
 * editing to the caller.
 */
import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { Vendor } from '@/types/expense'

export function VendorDetails({
  vendor: { name, email, phone, address },
  onEdit,
}: {
  vendor: Vendor
  onEdit: () => void
}) {
  // The keys serve as row titles, and rows follow the order written here. An empty or missing
  // value gets no row: a vendor with just a name and a phone number shows two.
  const facts = Object.entries({ Name: name, 'Email address': email, Phone: phone, Address: address })
  return (
    <>
      <Page>
        <Label accessibilityRole="header" kind="title" numberOfLines={2}>
          {name}
        </Label>
        <Section rows title="Vendor contact">
          {facts.map(([title, value]) =>
            value ? <SettingRow key={title} title={title} value={value} /> : null,
          )}
        </Section>
      </Page>
      <Footer>
        <Button compact label={useIsTablet() ? 'Edit' : 'Edit vendor'} onPress={onEdit} />
      </Footer>
    </>
  )
}
