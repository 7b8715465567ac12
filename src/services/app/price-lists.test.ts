import { createDice } from '@test/dice'
import { loseAnswers } from '@test/lost-answers'
import { signInToShop } from '@test/shop'

import { offerFile, pickFile } from '@/services/platform/device/files.node'

import { importItems } from './item-import'

interface Good {
  price: number
  /** Its id: two have one name. */
  category: string | null
  code: string | null
  stock: number
}

const NAMES = ['Tea', 'Bread', 'Cola', 'Soap', 'Rice', 'Milk', 'Red Salt', 'Eggs', 'Maïs', 'Oil']
const CATEGORIES = ['Fast Food', 'Drinks']
const categoryOf = (name: string) => CATEGORIES[NAMES.indexOf(name) % 2]!

/** Random shops take random lists, which add goods or replace them. The model beside them says what they then sell. */
test.each(Array.from({ length: 15 }, (_, index) => index + 1))(
  'shop %i sells what its lists say',
  async (seed) => {
    for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
    const roll = createDice(seed)
    const isSo = (chance = 2) => roll(chance) === 0
    const spell = (name: string) =>
      [name, name.toUpperCase(), name.replace(' ', '\u00a0 '), name.normalize('NFD')][roll(4)]
    const shop = await signInToShop()
    const here = { location_id: shop.locationId }
    const ids = new Map<string, string>()
    for (const name of CATEGORIES) ids.set(name, await shop.add('pos_categories', { ...here, name }))
    const parent_id = ids.get('Drinks')
    const lower = await shop.add('pos_categories', { ...here, name: 'Fast Food', parent_id })

    const sold = new Map<string, Good>()
    for (const name of NAMES.filter(() => !isSo(3))) {
      const category = [lower, ids.get(categoryOf(name))!, null][roll(3)]!
      const good = { price: roll(9), category, code: isSo() ? `C${name}` : null, stock: roll(20) }
      const { price, code: barcode, stock: stock_quantity } = good
      const item_id = await shop.add('pos_items', { ...here, name, price, category_id: category })
      await shop.add('pos_variations', { ...here, item_id, price, barcode, stock_quantity })
      sold.set(name, good)
    }

    async function readSold() {
      const items = await shop.read('pos_items', { is_active: true })
      const variations = await shop.read('pos_variations', { is_active: true })
      const goods = items.map(({ id, name, category_id }): [string, Good] => {
        const [{ price, barcode: code, stock_quantity: stock }, ...others] = variations.filter(
          ({ item_id }) => item_id === id,
        )
        expect(others).toEqual([])
        const good = { price, category: category_id, code, stock }
        return [NAMES.find((one) => one.toLowerCase() === name.toLowerCase())!, good]
      })
      return goods.sort()
    }

    for (let list = 0; list < 5; list++) {
      const overwrite = isSo()
      const [namesCategories, namesCodes] = [isSo(), isSo(3)]
      const codeFor = (name: string) =>
        overwrite && isSo(4) ? `D${name}` : (sold.get(name)?.code ?? `C${name}`)
      const rows = NAMES.filter((name) => name === 'Tea' || !isSo(4)).map((name) => ({
        name,
        price: roll(90),
        category: namesCategories && !isSo(4) ? categoryOf(name) : null,
        code: namesCodes && !isSo(3) ? codeFor(name) : null,
      }))
      const repeated = rows.filter(() => isSo(6)).map((row) => ({ ...row, price: roll(90) }))
      const lines = [...rows, ...repeated].map(({ name, price, category, code }) =>
        [spell(name), price, category && spell(category), code].join(),
      )
      const torn = isSo(5) ? [['Jam,1,500,,', ',9,,CTea'][roll(2)]] : []
      offerFile('list.csv', ['item_name,item_price,item_category,item_barcode', ...lines, ...torn].join('\n'))
      if (isSo()) loseAnswers('POST', overwrite ? 'rpc/replace_items' : 'rpc/add_items', 1)
      const isNew = ({ name }: { name: string }) => !sold.has(name)
      const success = overwrite ? rows.length : rows.filter(isNew).length
      const told = await importItems({ file: (await pickFile())!, overwrite })
      expect(told).toMatchObject({ success, failed: torn.length })

      const now = new Map(await readSold())
      for (const { name, price, category, code } of rows) {
        const before = sold.get(name)
        // Nothing is said here of the stock of goods that a list brings back.
        if (!before) sold.set(name, { ...now.get(name)!, price })
        else if (overwrite) {
          const stays = !category || (category === 'Fast Food' && before.category === lower)
          sold.set(name, {
            ...before,
            price,
            category: stays ? before.category : ids.get(category)!,
            code: code ?? before.code,
          })
        }
      }
      if (overwrite && torn.length === 0)
        for (const name of sold.keys()) if (!rows.some((row) => row.name === name)) sold.delete(name)
      expect(await readSold()).toEqual([...sold].sort())
    }
  },
)
