export { SelectUnit as default } from '@/components/units/SelectUnit'
