/*
 * Checks how the deletion question begins for items alone, items with members, members alone, and
 * neither.
 */
import { deletionQuestion } from './deletion-question'

test.each([
  { items: 1, members: 0, begins: 'The department "Bar" has 1 item.' },
  { items: 3, members: 1, begins: 'The department "Bar" has 3 items and 1 team member.' },
  { items: 0, members: 2, begins: 'The department "Bar" has 2 team members.' },
  { items: 0, members: 0, begins: 'Are you sure you want to delete the department "Bar"?' },
])('$items items, $members members', ({ items, members, begins }) => {
  // The paragraphs are parted by blank lines, so the first piece is the sentence with the counts.
  expect(deletionQuestion('Bar', items, members).description.split('\n\n')[0]).toBe(begins)
})
