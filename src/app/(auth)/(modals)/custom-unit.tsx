export { CustomUnitScreen as default } from '@/components/units/UnitRoutes'
