/** An account at the gateway to Airtel Money and M-Pesa in Kenya. Missing texts are empty. */
export interface MobileMoneyGatewayConfig {
  /** Its path ends in "/pg/v1". */
  baseUrl: string
  auth: {
    clientId: number
    username: string
    password: string
    /** Path and query of the token request, if not the usual ones. */
    customAuthEndpoint: string
    /** With both of these, no token is requested. */
    presetAccessToken: string
    presetApiKey: string
  }
  services: typeof services
}

const services = {
  airtelCollection: 8,
  airtelDisbursement: 9,
  mpesaCollection: 10,
  mpesaDisbursement: 11,
  mpesaDarajaB2C: 3,
}

const kenyanGateway: MobileMoneyGatewayConfig = {
  baseUrl: process.env.EXPO_PUBLIC_KENYA_GATEWAY_URL ?? '',
  auth: {
    clientId: Number(process.env.EXPO_PUBLIC_KENYA_GATEWAY_CLIENT_ID) || 1,
    username: process.env.EXPO_PUBLIC_KENYA_GATEWAY_USERNAME ?? '',
    password: process.env.EXPO_PUBLIC_KENYA_GATEWAY_PASSWORD ?? '',
    customAuthEndpoint: process.env.EXPO_PUBLIC_KENYA_GATEWAY_AUTH_ENDPOINT ?? '',
    presetAccessToken: process.env.EXPO_PUBLIC_KENYA_GATEWAY_ACCESS_TOKEN ?? '',
    presetApiKey: process.env.EXPO_PUBLIC_KENYA_GATEWAY_API_KEY ?? '',
  },
  services,
}

/** The payment gateways' part of `settings`. Read them there. */
export const gatewaySettings = {
  kenyanGateway,
  /** Snippe requires an e-mail address. This one is sent for a customer without one. */
  placeholderCustomerEmail: process.env.EXPO_PUBLIC_PLACEHOLDER_CUSTOMER_EMAIL || 'customer@example.com',
  /** The Tanzanian gateway that sends payment requests to phones. */
  tanzanianGatewayUrl: process.env.EXPO_PUBLIC_TANZANIA_GATEWAY_URL ?? '',
  /** The business's name at that gateway. */
  gatewayClientUsername: process.env.EXPO_PUBLIC_TANZANIA_GATEWAY_USERNAME || 'register',
  /** Address of the API that reconciles its payments. */
  paymentApiBaseUrl: process.env.EXPO_PUBLIC_PAYMENT_API_BASE_URL ?? '',
}

export type GatewaySettings = typeof gatewaySettings
