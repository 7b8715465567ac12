export { CreateUnitScreen as default } from '@/components/units/UnitRoutes'
