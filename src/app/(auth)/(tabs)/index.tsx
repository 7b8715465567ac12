// A browser fetches each screen when it is first opened. The one that ends a sale has to be there offline, too.
import '../(modals)/payment-success'

export { POSScreen as default } from '@/components/sale/SaleScreen'
