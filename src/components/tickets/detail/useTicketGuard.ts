/*
 * Gets permission for an action on a ticket and, where that takes a PIN, keeps the caller's
 * promise open until the passcode pad has been answered. The request first goes out without a PIN;
 * an error that demands an override turns it into a question in state, which makes the pad
 * visible. A PIN entered there repeats the same request, and the outcome settles the waiting
 * promise.
 */
import { useRef, useState } from 'react'

import {
  authorizeTicketAction,
  type TicketActionAuthorization,
  TicketActionOverrideRequiredError,
  type TicketActionRequest,
} from '@/services/app/ticket-action-guard'
import { isPinRefusal, type TicketAction } from '@/services/domain/ticket-service/action-policy'
import { showAlert } from '@/services/platform/device/alert'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { Ticket } from '@/types/ticket'
import { reasonOf } from '@/utils/errors'

import { requirePrinter } from '../printing/print-ticket'

/** Null when the action must not run: the operator has given up, or has been told why. */
export type Authorize = (action: TicketAction, ticket: Ticket) => Promise<TicketActionAuthorization | null>

interface Question {
  request: TicketActionRequest
  answer: (approval: TicketActionAuthorization | null) => void
}

const TEXTS = {
  noLocation: 'Select a location before using this action.',
  denied: 'Unable to authorize this action.',
}

/** Permission for a protected action, with a PIN where the location wants one. `pad` is for the passcode pad. */
export function useTicketGuard(texts = TEXTS) {
  const currentLocationId = useCurrentLocation()?.id
  const [question, setQuestion] = useState<Question | null>(null)
  // A ref and not state, so that onSuccess reads what validateCode has just stored without a
  // render in between.
  const approval = useRef<TicketActionAuthorization | null>(null)

  const authorize: Authorize = async (action, ticket) => {
    const locationId = ticket.location_id ?? currentLocationId
    if (!locationId) {
      showAlert('Location Required', texts.noLocation)
      return null
    }
    // Before the guard, which counts a bill as printed.
    if (action !== 'add_items' && !(await requirePrinter())) return null
    const request = { ticket, action, locationId }
    return authorizeTicketAction(request).catch((error) => {
      if (error instanceof TicketActionOverrideRequiredError)
        return new Promise<TicketActionAuthorization | null>((answer) => setQuestion({ request, answer }))
      console.error('[TicketsScreen] Ticket action authorization failed:', error)
      showAlert('Action Denied', reasonOf(error, texts.denied))
      return null
    })
  }

  async function validateCode(pin: string) {
    // Cleared first: if this try throws, no earlier approval is left for onSuccess to hand out.
    approval.current = null
    approval.current =
      question &&
      (await authorizeTicketAction({ ...question.request, pin }).catch((error: unknown) => {
        // A refused PIN becomes null and so the answer false; other errors go on to the caller of
        // validateCode.
        if (isPinRefusal(error) || error instanceof TicketActionOverrideRequiredError) return null
        throw error
      }))
    return approval.current !== null
  }

  function close(outcome: TicketActionAuthorization | null) {
    approval.current = null
    setQuestion(null)
    question?.answer(outcome)
  }

  const pad = {
    visible: question !== null,
    invalidMessage: 'Enter a valid owner or manager PIN',
    validateCode,
    // The argument is read before close clears the ref, so the waiting caller gets the approval
    // and not null.
    onSuccess: () => close(approval.current),
    onClose: () => close(null),
  }
  return { authorize, pad }
}
