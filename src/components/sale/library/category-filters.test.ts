import { aCategory } from '@test/catalog'

import { levelsOf, ofDepartment } from './category-filters'

const beer = aCategory({ name: 'Beer', parent_id: 'drinks', department_id: 'bar' })
const tea = aCategory({ name: 'Tea', parent_id: 'drinks' })
const green = aCategory({ name: 'Green tea', parent_id: tea.id, department_id: '' })
const drinks = aCategory({ id: 'drinks', name: 'Drinks', department_id: 'bar' })
const breads = aCategory({ name: 'Breads', department_id: 'kitchen' })
const orphan = aCategory({ name: 'Left behind', parent_id: 'deleted' })

test.each([
  { form: 'flat', categories: [drinks, beer, tea, green, breads, orphan] },
  {
    form: 'a tree',
    categories: [
      { ...drinks, subcategories: [beer, { ...tea, subcategories: [green] }] },
      breads,
      { ...orphan, subcategories: [] },
    ],
  },
])('categories delivered $form stand where their parent puts them', ({ categories }) => {
  const { topLevel, childrenOf, categoryIdToDept, shelfOf } = levelsOf(categories)
  expect(topLevel.map(({ name }) => name)).toEqual(['Drinks', 'Breads'])
  expect(childrenOf.get('drinks')!.map(({ name }) => name)).toEqual(['Beer', 'Tea'])
  expect([drinks, tea, green].map(({ id }) => categoryIdToDept.get(id))).toEqual(['bar', null, null])
  expect([...shelfOf]).toEqual([[green.id, tea.id]])
})

test('somebody of one department sees neither the categories of others nor those of none', () => {
  expect(ofDepartment([drinks, tea, breads], 'bar')).toEqual([drinks])
  expect(ofDepartment([drinks, tea, breads], null)).toHaveLength(3)
})
