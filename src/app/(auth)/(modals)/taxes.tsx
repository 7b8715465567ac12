export { TaxesScreen as default } from '@/components/taxes/TaxesScreen'
