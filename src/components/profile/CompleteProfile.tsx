/*
 * Reads the signed-in user's profile and then runs the set-up wizard on it. The query decides
 * between waiting, a failure with a retry, and the wizard. The wizard's hook holds the form, the
 * current slide and the progress; once it reports loading, the slides give way to a loading
 * screen, whose completion is handed back to the same hook.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'

import { LoadingScreen } from '@/components/startup/LoadingScreen'
import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { useAuth } from '@/hooks/useAuth'
import { decideSetupPolicy, readProfileForSetup } from '@/services/app/business-setup'
import type { BusinessProfile } from '@/types/profile'

import { CountrySelectionModal } from './wizard/CountrySelectionModal'
import { SlideFields } from './wizard/SlideFields'
import { StepHeader } from './wizard/StepHeader'
import { useProfileWizard } from './wizard/useProfileWizard'
import { WizardFrame } from './wizard/WizardFrame'

/** Makes a working business of a new account, or asks an existing one for what its profile lacks. */
export function CompleteProfile() {
  const userId = useAuth().user?.id
  // Nothing is cached after unmounting, so each opening starts from the stored profile. Without
  // retries, a failure is shown at once.
  const { data, error, refetch } = useQuery({
    queryKey: ['profile-setup', userId],
    // Null is a real answer here, a user without a profile; undefined is left to mean not yet
    // read.
    queryFn: () => (userId ? readProfileForSetup(userId) : null),
    gcTime: 0,
    retry: false,
  })

  // Tested before the error, so a later failed read cannot tear down a wizard in use. The key
  // gives another user a fresh form.
  if (data !== undefined) return <Wizard key={userId} stored={data} />
  if (error) {
    return (
      <Screen>
        <LoadFailed title="Could not load your profile" error={error} onRetry={refetch} />
      </Screen>
    )
  }
  return (
    <WizardFrame>
      <Waiting text="Loading user profile..." />
    </WizardFrame>
  )
}

function Wizard({ stored }: { stored: BusinessProfile | null }) {
  const { form, slide, step, loading, ...wizard } = useProfileWizard(stored)
  const [isChoosingCountry, setChoosingCountry] = useState(false)

  // Only the output is swapped: the hook stays mounted in this component, so the answers are still
  // there if loading fails. The policy is decided before the data loads.
  if (loading) {
    return (
      <LoadingScreen
        skipPosHandoff
        enableClockGate={false}
        userId={loading.profile.id}
        locationId={loading.locationId}
        beforeLoad={() => decideSetupPolicy(loading)}
        onComplete={wizard.onLoaded}
      />
    )
  }
  // The page is keyed by step, so each slide starts with a fresh one, while the form and the
  // country picker's state live above it and carry over.
  return (
    <>
      <WizardFrame>
        <StepHeader step={step} count={wizard.count} onBack={wizard.previousSlide} />
        <Page key={step}>
          <Column gap="xs">
            <Label accessibilityRole="header" kind={step === 0 ? 'display' : 'title'}>
              {slide.title}
            </Label>
            {slide.description ? <Label tone="muted">{slide.description}</Label> : null}
          </Column>
          <SlideFields slide={slide} form={form} onChooseCountry={() => setChoosingCountry(true)} />
          <Button
            label={wizard.isLast ? 'Start using Zolva' : 'Continue'}
            loading={wizard.isBusy}
            onPress={wizard.nextSlide}
          />
          {wizard.isBusy && (
            <Label tone="muted" center aria-live="polite">
              Setting up your business...
            </Label>
          )}
        </Page>
      </WizardFrame>
      <CountrySelectionModal
        visible={isChoosingCountry}
        onClose={() => setChoosingCountry(false)}
        onSelectCountry={form.handleCountrySelect}
      />
    </>
  )
}
