import { followChanges } from '@/services/platform/change-feed'

/** Tells of every change that `getRecipes` would show. Returns the function that ends this. */
export function followRecipes(userId: string, onChange: () => unknown): () => void {
  const filter = `user_id=eq.${userId}`
  return followChanges({
    name: `recipe-management-live-${userId}`,
    tables: [
      { table: 'pos_recipes', filter },
      { table: 'pos_recipe_components', filter },
      { table: 'pos_storage_items', filter },
    ],
    collectMs: 120,
    onBurst: onChange,
  })
}
