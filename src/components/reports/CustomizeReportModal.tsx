/*
 * Edits a report's filter as a draft and hands over the finished selection only when Apply is
 * pressed. The field groups share one draft and send back partial changes, which are merged into
 * it. On each render readDraft turns the draft into a selection, a possible objection and the
 * preview. The same form appears either in a centred sheet or embedded under a header, and closing
 * it discards the draft.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Page } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useBackAction } from '@/hooks/useBackAction'
import { useIsInFront } from '@/hooks/useIsInFront'
import { useToday } from '@/hooks/useNow'
import type { CustomReportSelection, ReportScopeOption } from '@/types/report'

import { DateRangeFields } from './filter/DateRangeFields'
import { type Draft, FIRST_DRAFT, readDraft } from './filter/draft'
import { Preview } from './filter/Preview'
import { SalesFocusFields } from './filter/SalesFocusFields'
import { TimeWindowFields } from './filter/TimeWindowFields'

const TITLE = 'Customize report'

interface EditorProps {
  onClose: () => void
  onApplyFilters?: (selection: CustomReportSelection) => void
  showSalesScopeFilters?: boolean
  teamMemberOptions?: readonly ReportScopeOption[]
  categoryOptions?: readonly ReportScopeOption[]
  departmentOptions?: readonly ReportScopeOption[]
  /** In a sheet of its own, or in the place that its host gives it. */
  presentation?: 'modal' | 'embedded'
}

/** The editor of a report's filter. Each opening starts from today, all sales, all day. */
export function CustomizeReportModal({ visible, ...editor }: EditorProps & { visible: boolean }) {
  // Hiding unmounts the editor and its state with it, which is why each opening starts afresh.
  return visible ? <Editor {...editor} /> : null
}

function Editor({
  onClose,
  onApplyFilters,
  showSalesScopeFilters = true,
  teamMemberOptions: teamMember = [],
  categoryOptions: category = [],
  departmentOptions: department = [],
  presentation = 'modal',
}: EditorProps) {
  const isTablet = useIsTablet()
  const isInFront = useIsInFront()
  // Only the embedded form claims the Back action here, and only while its screen is in front.
  useBackAction(onClose, presentation === 'embedded' && isInFront)
  const [draft, setDraft] = useState(FIRST_DRAFT)
  const fields = {
    draft,
    // Merges into the previous draft, so two changes in quick succession don't overwrite each
    // other.
    onChange: (change: Partial<Draft>) => setDraft((previous) => ({ ...previous, ...change })),
  }
  // The lists are keyed by sales scope; "all" has nothing further to choose from.
  const options = { all: [], teamMember, category, department }
  // Whatever is neither selection nor objection goes to Preview as props.
  const { selection, objection, ...preview } = readDraft(draft, options, useToday())

  // Built once and placed by layout: in the header when embedded or on a tablet, in the footer of
  // a phone's sheet. An objection, if there is one, is passed as the disabled value.
  const apply = (
    <Button
      label="Apply"
      compact={isTablet}
      disabled={objection ?? false}
      onPress={() => {
        // The editor closes after Apply even when the host gave no handler.
        if (selection) onApplyFilters?.(selection)
        onClose()
      }}
    />
  )
  const form = (
    <Page>
      <Preview {...preview} />
      <DateRangeFields {...fields} />
      {showSalesScopeFilters && <SalesFocusFields {...fields} options={options} />}
      <TimeWindowFields {...fields} />
    </Page>
  )

  if (presentation === 'embedded') {
    return (
      <>
        <ScreenHeader
          title={TITLE}
          subtitle="Build a focused report view"
          onClose={onClose}
          actions={apply}
        />
        {form}
      </>
    )
  }
  return (
    <CenteredModalSheet
      visible
      title={TITLE}
      onClose={onClose}
      headerRightComponent={isTablet && apply}
      footer={!isTablet && apply}
    >
      {form}
    </CenteredModalSheet>
  )
}
