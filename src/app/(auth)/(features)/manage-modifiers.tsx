export { ModifiersManagement as default } from '@/components/modifiers/ModifiersManagement'
