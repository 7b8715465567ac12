import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Section } from '@/components/ui/screen/Section'
import type { RecipeSelection } from '@/services/domain/pos-service/recipe-cost'

import { RecipeLinking } from './recipe/RecipeLinking'

interface RecipeManagementSectionProps {
  enabled: boolean
  onToggle: (enabled: boolean) => void
  selectedRecipes: RecipeSelection[]
  /** Called only when the user links or removes a recipe. */
  onSelectedRecipesChange: (selections: RecipeSelection[]) => void
}

/** The form holds the switch and the links; this shows them and reports what the user does. */
export function RecipeManagementSection(props: RecipeManagementSectionProps) {
  const { enabled, onToggle, selectedRecipes, onSelectedRecipesChange } = props
  return (
    <Section rows>
      <SwitchRow
        title="Recipe automation"
        subtitle="Link existing recipes and auto-consume ingredients on sale"
        value={enabled}
        onChange={onToggle}
      />
      {enabled && <RecipeLinking selections={selectedRecipes} onChange={onSelectedRecipesChange} />}
    </Section>
  )
}
