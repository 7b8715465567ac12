export { Analytics as default } from '@/components/reports/Analytics'
