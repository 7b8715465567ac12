export { LoyaltyQualificationScreen as default } from '@/components/customers/LoyaltyQualificationScreen'
