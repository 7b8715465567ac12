export { NewCustomerModal } from './NewCustomerModal'
