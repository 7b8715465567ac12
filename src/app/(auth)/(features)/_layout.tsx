export { CardsStack as default } from '@/components/navigation/CardsStack'
