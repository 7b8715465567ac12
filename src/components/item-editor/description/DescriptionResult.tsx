import { Label } from '@/components/ui/Label'
import { Card } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'

export type Outcome =
  { description: string; failure?: undefined } | { description?: undefined; failure: string }

export function DescriptionResult({ outcome, isLoading }: { outcome: Outcome; isLoading: boolean }) {
  if (outcome.failure && !isLoading) {
    return <Notice tone="danger" text={`Could not generate a description. ${outcome.failure}`} />
  }
  return (
    <Section title="Description">
      <Card>
        {isLoading ? (
          <Waiting text="Generating description..." />
        ) : (
          <Label selectable>{outcome.description}</Label>
        )}
      </Card>
      <Label kind="caption" tone="muted">
        This content was generated using Google Gemini AI. Always review before saving.
      </Label>
    </Section>
  )
}
