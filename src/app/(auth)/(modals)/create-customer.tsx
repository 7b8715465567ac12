export { CreateCustomerScreen as default } from '@/components/customers/CreateCustomerScreen'
