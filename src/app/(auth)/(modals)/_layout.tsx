export { ModalsLayout as default } from '@/components/navigation/ModalsLayout'
