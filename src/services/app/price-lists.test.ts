import { createDice } from '@test/dice'
import { loseAnswers } from '@test/lost-answers'
import { signInToShop } from '@test/shop'

import { offerFile, pickFile } from '@/services/platform/device/files.node'

import { importItems } from './item-import'

interface Good {
  price: number
  category: string | null
  code: string | null
  stock: number
}

const NAMES = ['Tea', 'Bread', 'Cola', 'Soap', 'Rice', 'Milk', 'Salt', 'Eggs', 'Corn', 'Oil']
const CATEGORIES = ['Food', 'Drinks']
const categoryOf = (name: string) => CATEGORIES[NAMES.indexOf(name) % 2]!

/** Random shops take random lists, which add goods or replace them. The model beside them says what they then sell. */
test.each(Array.from({ length: 15 }, (_, index) => index + 1))(
  'shop %i sells what its lists say',
  async (seed) => {
    for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
    const roll = createDice(seed)
    const isSo = (chance = 2) => roll(chance) === 0
    const shop = await signInToShop()
    const here = { location_id: shop.locationId }
    const ids = new Map<string | null, string>()
    for (const name of CATEGORIES) ids.set(name, await shop.add('pos_categories', { ...here, name }))

    const sold = new Map<string, Good>()
    for (const name of NAMES.filter(() => !isSo(3))) {
      const category = isSo() ? categoryOf(name) : null
      const good = { price: roll(9), category, code: isSo() ? `C${name}` : null, stock: roll(20) }
      const { price, code: barcode, stock: stock_quantity } = good
      const item_id = await shop.add('pos_items', { ...here, name, price, category_id: ids.get(category) })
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
        const category = CATEGORIES.find((one) => ids.get(one) === category_id) ?? null
        return [
          NAMES.find((one) => one.toLowerCase() === name.toLowerCase())!,
          { price, category, code, stock },
        ]
      })
      return goods.sort()
    }

    for (let list = 0; list < 5; list++) {
      const overwrite = isSo()
      const [namesCategories, namesCodes] = [isSo(), isSo(3)]
      const rows = NAMES.filter((name) => name === 'Tea' || !isSo(4)).map((name) => ({
        name,
        price: roll(90),
        category: namesCategories && !isSo(4) ? categoryOf(name) : null,
        code: namesCodes && !isSo(3) ? `C${name}` : null,
      }))
      const lines = rows.map(({ name, price, category, code }) =>
        [isSo() ? name : name.toUpperCase(), price, category, code].join(),
      )
      const repeated = lines.filter(() => isSo(6))
      offerFile(
        'list.csv',
        ['item_name,item_price,item_category,item_barcode', ...lines, ...repeated].join('\n'),
      )
      if (isSo()) loseAnswers('POST', overwrite ? 'rpc/replace_items' : 'rpc/add_items', 1)
      const isNew = ({ name }: { name: string }) => !sold.has(name)
      const success = overwrite ? rows.length : rows.filter(isNew).length
      const told = await importItems({ file: (await pickFile())!, overwrite })
      expect(told).toMatchObject({ success, failedItems: [] })

      const now = new Map(await readSold())
      for (const { name, price, category, code } of rows) {
        const before = sold.get(name)
        // Nothing is said here of the stock of goods that a list brings back.
        if (!before) sold.set(name, { ...now.get(name)!, price })
        else if (overwrite)
          sold.set(name, {
            ...before,
            price,
            category: category ?? before.category,
            code: code ?? before.code,
          })
      }
      if (overwrite)
        for (const name of sold.keys()) if (!rows.some((row) => row.name === name)) sold.delete(name)
      expect(await readSold()).toEqual([...sold].sort())
    }
  },
)
