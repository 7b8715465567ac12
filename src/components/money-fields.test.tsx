/*
 * Types "2.500" into the money fields of several forms and expects each field to ask whether
 * thousands or decimals are meant. FORMS describes how each form is reached, filled and saved, and
 * a single test body walks through those steps for every entry.
 */
import { act, fireEvent, screen } from '@testing-library/react-native'
import type { ReactElement } from 'react'

import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { DiscountScreen } from './discounts/DiscountScreen'
import { AddVariationModal } from './item-editor/AddVariationModal'
import { CreateItemModal } from './item-editor/CreateItemModal'
import { CreateVariation } from './item-editor/CreateVariation'
import { ModifiersManagement } from './modifiers/ModifiersManagement'
import { CreditSaleModal } from './payments/CreditSaleModal'

interface MoneyForm {
  shown: ReactElement
  /**
   * The button that leads from a screen to its form; left out where the form is shown at once.
   */
  open?: string
  /** The texts without which the form cannot be saved. */
  names?: string[]
  fields: string[]
  /**
   * Left out where the question has to appear from typing alone, as for the first payment.
   */
  save?: string
}

const nothing = jest.fn()
/**
 * The keys complete the test titles. The discount's key is also compared inside the test, so
 * renaming it means changing both places.
 */
const FORMS: Record<string, MoneyForm> = {
  'a new item': {
    shown: <CreateItemModal isVisible onClose={nothing} />,
    fields: ['Price', 'Cost'],
    save: 'Save',
  },
  'a new variation': {
    shown: <AddVariationModal itemId="tea" onVariationCreated={nothing} onClose={nothing} />,
    names: ['Name'],
    fields: ['Price', 'Cost'],
    save: 'Done',
  },
  'the short form of a variation': {
    shown: <CreateVariation />,
    names: ['Variation name'],
    fields: ['Price (TZS)'],
    save: 'Add Variation',
  },
  'an option': {
    shown: <ModifiersManagement />,
    open: 'New Group',
    names: ['Group name', 'Option name'],
    fields: ['Option price'],
    save: 'Create group',
  },
  'an amount as discount': {
    shown: <DiscountScreen />,
    open: 'Create',
    names: ['Discount Name'],
    fields: ['Value'],
    save: 'Save',
  },
  'a first payment': { shown: <CreditSaleModal amount={9000} />, fields: ['Initial Payment (Optional)'] },
}

/** Key by key: a field that drops one of them would be left with another amount. */
async function type(label: string, keys: string) {
  // Looked up again for each key, so the next character is added to what the form kept of the text
  // before it.
  const field = () => screen.getByLabelText(label)
  await screen.findByLabelText(label)
  for (const key of keys) await act(async () => fireEvent.changeText(field(), field().props.value + key))
}

test.each(Object.entries(FORMS))(
  '"2.500" is never 2.50 without a word: %s',
  async (form, { shown, open, names = [], fields, save }) => {
    await signInToShop()
    await renderScreen(shown)
    if (open) await press(open)
    for (const name of names) await fill(name, 'Large')
    // The discount has to be switched to an amount before its value is typed, since the case is
    // about money.
    if (form === 'an amount as discount') {
      await press(/^Type/)
      await press(/^Amount/, 'radio')
    }
    for (const field of fields) await type(field, '2.500')
    if (save) await press(save)
    // One question per field: a new item with Price and Cost must show it twice, so a single field
    // that stays silent fails the test.
    expect(await screen.findAllByText('Write 2,500 or 2.5')).toHaveLength(fields.length)
  },
)
