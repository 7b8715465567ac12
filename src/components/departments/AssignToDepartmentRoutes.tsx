import { useLocalSearchParams } from 'expo-router'
import type { ComponentType } from 'react'

import { IncompleteRoute } from '@/components/ui/screen/IncompleteRoute'
import { handleBack } from '@/services/domain/app-functions'

import {
  AssignCategoriesToDepartmentModal,
  AssignItemsToDepartmentModal,
  AssignTeamMembersToDepartmentModal,
  type AssignToDepartmentProps,
} from './AssignToDepartment'

const assignmentRoute = (Assignment: ComponentType<AssignToDepartmentProps>, title: string) =>
  function AssignmentRoute() {
    const { departmentId, departmentName = 'department' } = useLocalSearchParams<Record<string, string>>()
    if (departmentId)
      return <Assignment isVisible onClose={handleBack} {...{ departmentId, departmentName }} />
    return (
      <IncompleteRoute
        title={title}
        missing="No department chosen"
        hint="Open one under Items, Departments."
      />
    )
  }

export const AssignItemsRoute = assignmentRoute(AssignItemsToDepartmentModal, 'Assign items')
export const AssignCategoriesRoute = assignmentRoute(AssignCategoriesToDepartmentModal, 'Assign categories')
export const AssignTeamMembersRoute = assignmentRoute(
  AssignTeamMembersToDepartmentModal,
  'Assign team members',
)
