/*
 * Asks a service for a product description from a few keywords and offers the text for insertion.
 * The modal holds the keywords, the outcome and the loading state; a press on the button sends the
 * keywords, and the answer or the failure becomes the outcome from which the result and the
 * buttons are drawn. Without a callback for the text there is no insert button.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { TextField } from '@/components/ui/form/TextField'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'
import { generateDescription } from '@/services/domain/description-service'
import { reasonOf } from '@/utils/errors'

import { DescriptionResult, type Outcome } from './description/DescriptionResult'

interface GeminiDescriptionModalProps {
  visible: boolean
  onClose: () => void
  /** The first keywords. A later name does not replace them. */
  productName?: string
  onDescriptionGenerated?: (description: string) => void
}

/** Hiding it resets nothing and stops no request: the outcome is there at the next opening. */
export function GeminiDescriptionModal({
  visible,
  onClose,
  productName = '',
  onDescriptionGenerated,
}: GeminiDescriptionModalProps) {
  const [keywords, setKeywords] = useState(productName)
  const [outcome, setOutcome] = useState<Outcome | null>(null)
  const [isLoading, setLoading] = useState(false)
  // Stands below the hooks because React needs them in the same order at each render, hidden or
  // not. The component itself stays mounted, which is what keeps its state.
  if (!visible) return null

  // A failed request ends up in the outcome and is not thrown on, so the loading state is cleared
  // either way. The previous outcome stays until the new one replaces it.
  async function generate() {
    setLoading(true)
    try {
      setOutcome({ description: await generateDescription(keywords) })
    } catch (error) {
      console.error('Error generating description:', error)
      setOutcome({ failure: reasonOf(error) })
    }
    setLoading(false)
  }
  function handleInsert(description: string) {
    onDescriptionGenerated?.(description)
    onClose()
  }

  const isDone = outcome !== null && !isLoading
  // Falsy while loading and after a failure, so an old text cannot be inserted while a new one is
  // on its way.
  const description = isDone && outcome.description
  // Blank keywords disable the first button with a reason in words instead of a plain `true`.
  const buttons = (
    <Row>
      <Button
        fill
        label={isDone ? 'Try again' : 'Generate'}
        icon={isDone ? 'refresh' : 'sparkles'}
        variant={description ? 'secondary' : 'primary'}
        loading={isLoading}
        disabled={!keywords.trim() && 'Add some keywords first.'}
        onPress={generate}
      />
      {description && onDescriptionGenerated ? (
        <Button fill label="Insert" onPress={() => handleInsert(description)} />
      ) : null}
    </Row>
  )

  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title="Generate description"
      onClose={onClose}
      footer={buttons}
    >
      <Page>
        <TextField
          label="Keywords"
          placeholder="Add 3-5 descriptive words or phrases separated by commas"
          hint="Add 3–5 descriptive words or phrases separated by commas"
          value={keywords}
          onChangeText={setKeywords}
        />
        {outcome && <DescriptionResult outcome={outcome} isLoading={isLoading} />}
      </Page>
    </CenteredModalSheet>
  )
}

/** As a route it has no form to insert into: the text is there to be copied. */
export const GeminiDescriptionScreen = () => <GeminiDescriptionModal visible onClose={handleBack} />
