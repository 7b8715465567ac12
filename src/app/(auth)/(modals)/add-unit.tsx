export { AddUnitScreen as default } from '@/components/units/UnitRoutes'
