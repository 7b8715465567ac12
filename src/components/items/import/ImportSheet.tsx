import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Label } from '@/components/ui/Label'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

import { FileArea } from './FileArea'
import { ImportCover } from './ImportCover'
import { ImportSummary } from './ImportSummary'
import { TemplateButtons } from './TemplateButtons'
import { useImportRun } from './useImportRun'

interface ImportSheetProps {
  overwrite: boolean
  onOverwriteChange: (overwrite: boolean) => void
  onClose: () => void
  onImportComplete?: () => void
}

export function ImportSheet({ overwrite, onOverwriteChange, onClose, onImportComplete }: ImportSheetProps) {
  const isTablet = useIsTablet()
  const { file, progress, isRunning, results, pick, start } = useImportRun(overwrite)

  function finish() {
    onImportComplete?.()
    onClose()
  }

  const button = (
    <Button
      compact={isTablet}
      label={isRunning ? 'Importing...' : 'Import'}
      disabled={isRunning || (!file && 'Choose a file first.')}
      onPress={() => file && start(file)}
    />
  )
  return (
    <CenteredModalSheet
      visible
      fitsContent
      title="Import items"
      onClose={onClose}
      headerRightComponent={isTablet && button}
      footer={!isTablet && button}
    >
      <Page>
        <Label tone="muted">Upload your file or download a template for help formatting your items.</Label>
        <TemplateButtons />
        <FileArea name={file?.name} onPick={pick} />
        <Section rows>
          <SwitchRow title="Overwrite entire item library" value={overwrite} onChange={onOverwriteChange} />
        </Section>
      </Page>
      {isRunning && <ImportCover progress={progress} />}
      {results && <ImportSummary results={results} onDone={finish} />}
    </CenteredModalSheet>
  )
}
