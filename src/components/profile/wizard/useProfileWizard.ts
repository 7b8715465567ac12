/*
 * Drives the profile wizard: it steps through the slides, saves the business and then waits for
 * its data to load. Each step forward checks the current slide, and the last one checks all slides
 * again before the save. A successful save sets loading, which keeps the wizard busy until
 * onLoaded reports the outcome. Success leads to the sale screen, while failure ends the load and
 * lets the user try again.
 */
import { router } from 'expo-router'
import { useState } from 'react'

import { SALE_SCREEN } from '@/constants/routes'
import { useWrite } from '@/hooks/queries/useWrite'
import { useAuth } from '@/hooks/useAuth'
import { useBackAction } from '@/hooks/useBackAction'
import {
  abandonSetupLoad,
  beginSetupLoad,
  type BusinessSetup,
  finishSetup,
  hasBusiness,
  saveBusiness,
} from '@/services/app/business-setup'
import { showAlert } from '@/services/platform/device/alert'
import { useIsFoundingBusiness } from '@/store/useAppStore'
import type { BusinessProfile } from '@/types/profile'
import { reasonOf } from '@/utils/errors'

import { toRecord } from './profile-form'
import { listSlides } from './slides'
import { useWizardForm } from './useWizardForm'

/** From the first slide through the save and the load of the data to the sale screen. */
export function useProfileWizard(stored: BusinessProfile | null) {
  const { user, isNewUser, setIsNewUser } = useAuth()
  const isFounding = useIsFoundingBusiness()
  const form = useWizardForm(stored)
  const [step, setStep] = useState(0)
  // Set between a finished save and the end of the load; null at other times.
  const [loading, setLoading] = useState<BusinessSetup | null>(null)
  // A new business counts as new to the end, even if a failed attempt has saved a part of it.
  const [isNewBusiness, setNewBusiness] = useState(!hasBusiness(stored))
  // Setting state during render makes React render again at once. The flag only ever rises: were
  // it to fall on the passcode slide, step 4 would point past the four slides left.
  if ((isNewUser || isFounding) && !isNewBusiness) setNewBusiness(true)

  const slides = listSlides(isNewBusiness)
  const slide = slides[step]!
  const isLast = step === slides.length - 1

  const save = useWrite({
    // An existing business sends null as its passcode, since it has no slide to enter one.
    write: (userId: string) =>
      saveBusiness(userId, {
        stored,
        record: toRecord(form.values),
        ownerPasscode: isNewBusiness ? form.values.ownerPasscode : null,
      }),
    onDone(setup) {
      beginSetupLoad(setup)
      setIsNewUser(false)
      setLoading(setup)
    },
    onFailed: (error) => showAlert('Error', reasonOf(error, 'Failed to update profile')),
  })
  const isBusy = save.isPending || loading !== null

  function onSubmit() {
    if (!user) return showAlert('Error', 'User not found. Please sign in again.')
    // Only the listed slides are checked, so an existing owner isn't stopped by an empty passcode.
    if (!form.check(slides.flatMap(({ checked }) => checked))) {
      return showAlert('Incomplete Profile', 'Please complete all required fields on the screen.')
    }
    // Resolves once the save has settled, whether it worked or not, so a caller can await the
    // press.
    return new Promise((onSettled) => save.mutate(user.id, { onSettled }))
  }

  function nextSlide() {
    if (!form.check(slide.checked)) return
    return isLast ? onSubmit() : setStep(step + 1)
  }

  function previousSlide() {
    // Ignored during the save and the load; on the first slide the step stays at 0.
    if (!isBusy) setStep(Math.max(step - 1, 0))
  }

  // Once something is saved, Back must not lead into a register without its data.
  useBackAction(previousSlide, step > 0 || !save.isIdle)

  function onLoaded(success: boolean) {
    if (success && loading) {
      router.replace(SALE_SCREEN)
      // The replacement is requested first, and finishSetup runs only after the current call has
      // returned.
      queueMicrotask(() => finishSetup(loading))
      return
    }
    abandonSetupLoad()
    setLoading(null)
    showAlert('Setup Failed', 'Could not load necessary app data. Please try again or contact support.')
  }

  return {
    form,
    slide,
    step,
    count: slides.length,
    isLast,
    isBusy,
    loading,
    nextSlide,
    previousSlide,
    onLoaded,
  }
}
