export { GeminiDescriptionScreen as default } from '@/components/item-editor/GeminiDescriptionModal'
