/*
 * Words the dialog that asks before a department is deleted: a plain question when nothing is
 * assigned to it, else a warning that names what will be unassigned.
 */
import { counted } from '@/utils/counted'

export function deletionQuestion(name: string, itemCount: number, teamMemberCount: number) {
  // A count of 0 gives false and is filtered out, so 3 items and 0 members read "3 items", without
  // a dangling "and".
  const assignments = [
    itemCount > 0 && counted(itemCount, 'item'),
    teamMemberCount > 0 && counted(teamMemberCount, 'team member'),
  ].filter(Boolean)
  if (assignments.length === 0) {
    return {
      icon: { name: 'trash-outline', tone: 'danger' },
      title: 'Delete department',
      description: `Are you sure you want to delete the department "${name}"?\n\nThis action can't be undone.`,
    } as const
  }
  return {
    icon: { name: 'warning-outline', tone: 'warning' },
    title: 'Department has assignments',
    description: [
      `The department "${name}" has ${assignments.join(' and ')}.`,
      "These will be unassigned from the department when it's deleted.",
      'Are you sure you want to delete this department?',
    ].join('\n\n'),
  } as const
}
