import { Button } from '@/components/ui/Button'
import { Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { shareTemplate } from '@/services/domain/item-import/template'
import { showAlert } from '@/services/platform/device/alert'

const TEMPLATES = [
  { format: 'xlsx', label: 'Excel (.xlsx)', failure: 'Could not generate Excel template.' },
  { format: 'csv', label: 'CSV (.csv)', failure: 'Could not generate CSV template.' },
] as const

const download = ({ format, failure }: (typeof TEMPLATES)[number]) =>
  shareTemplate(format).catch((error) => {
    console.error('[BulkImportModal]', failure, error)
    showAlert('Error', failure)
  })

export function TemplateButtons() {
  const isTablet = useIsTablet()
  const Buttons = isTablet ? Row : Column
  return (
    <Section title="Download template:">
      <Buttons gap="sm">
        {TEMPLATES.map((template) => (
          <Button
            key={template.format}
            fill={isTablet}
            variant="secondary"
            icon="download-outline"
            label={template.label}
            onPress={() => download(template)}
          />
        ))}
      </Buttons>
    </Section>
  )
}
