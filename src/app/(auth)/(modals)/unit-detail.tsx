export { UnitDetailScreen as default } from '@/components/units/UnitRoutes'
