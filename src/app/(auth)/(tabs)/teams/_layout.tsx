export { RouteStack as default } from '@/components/navigation/RouteStack'
