import { settings } from '@/constants/settings'
import { sha512Hex } from '@/services/platform/device/cipher'
import { messageOf } from '@/utils/errors'
import { parseJsonRecord } from '@/utils/json'

import { fetchFromGateway, type GatewayAnswer, postToGateway } from '../gateway-fetch'
import { GatewaySession } from './gateway-session'

type Body = Record<string, unknown>
type Bearer = Record<'Authorization', string>

export interface GatewayResult {
  success: boolean
  data?: Body
  /** For the cashier. */
  error?: string
  statusCode?: number
}

export interface CallbackResult {
  /** Empty while there is no result. */
  resultCode: string | number
  resultDescription: string
  externalReference: string
  amount: number
  accountNumber: string
  isSuccess: boolean
}

interface Payment {
  serviceId: number
  phoneNumber: string
  amount: number
  referenceNumber: string
  senderShortcode?: string
  /** For a refusal and for a failure that bring no text of their own. */
  texts: [refused: string, failed: string]
}

const SENDER_SHORTCODE = '394313'

const parse = (text: string) => Object(JSON.parse(text)) as Body

/** The client of the gateway to Airtel Money and M-Pesa in Kenya. Its requests never throw. */
export class MobileMoneyGatewayService extends GatewaySession {
  async generateSignature(
    serviceId: number,
    clientId: number,
    phoneNumber: string,
    referenceNumber: string,
    amount: number,
  ): Promise<string> {
    if (!this.apiKey) throw new Error('API key not available for signature generation')
    const signed = [serviceId, clientId, phoneNumber, referenceNumber, amount, this.apiKey].join('')
    return sha512Hex(signed)
  }

  initiateAirtelCollection(
    phoneNumber: string,
    amount: number,
    referenceNumber: string,
    senderShortcode = SENDER_SHORTCODE,
  ): Promise<GatewayResult> {
    return this.pay({
      phoneNumber,
      amount,
      referenceNumber,
      senderShortcode,
      serviceId: this.config.services.airtelCollection,
      texts: ['Payment initiation failed', 'Unknown payment error'],
    })
  }

  initiateMpesaCollection(
    phoneNumber: string,
    amount: number,
    referenceNumber: string,
  ): Promise<GatewayResult> {
    return this.pay({
      phoneNumber,
      amount,
      referenceNumber,
      serviceId: this.config.services.mpesaCollection,
      texts: ['M-Pesa payment initiation failed', 'Unknown M-Pesa error'],
    })
  }

  initiateMpesaDarajaPayout(
    phoneNumber: string,
    amount: number,
    referenceNumber: string,
    senderShortcode = SENDER_SHORTCODE,
  ): Promise<GatewayResult> {
    return this.pay({
      phoneNumber,
      amount,
      referenceNumber,
      senderShortcode,
      serviceId: this.config.services.mpesaDarajaB2C,
      texts: ['M-Pesa Daraja payout failed', 'Unknown M-Pesa Daraja error'],
    })
  }

  async performAirtelKYC(phoneNumber: string): Promise<GatewayResult> {
    const { baseUrl, auth, services } = this.config
    try {
      const body = {
        serviceId: services.airtelDisbursement,
        clientId: auth.clientId,
        additionalInfo: { stage: 'kyc', phoneNumber },
      }
      const { ok, status, text } = await this.ask((bearer) =>
        postToGateway(`${baseUrl}/presentment`, body, bearer),
      )
      const data = parse(text)
      if (ok) return { success: true, data }
      return { success: false, error: messageOf(data, 'KYC verification failed'), statusCode: status }
    } catch (error) {
      return { success: false, error: messageOf(error, 'Unknown error during KYC') }
    }
  }

  async checkPaymentStatus(reference: string): Promise<GatewayResult> {
    try {
      const url = `${this.config.baseUrl}/status/${encodeURIComponent(reference)}`
      const { ok, status, text } = await this.ask((headers) => fetchFromGateway(url, { headers }))
      return {
        success: ok,
        data: ok ? parse(text) : (parseJsonRecord(text) ?? undefined),
        statusCode: status,
      }
    } catch (error) {
      console.error('[MobileMoneyGateway] Status check error:', error)
      return { success: false, error: messageOf(error, 'Status check failed') }
    }
  }

  /** Reads a callback, or the answer about a status. */
  processCallback(payload: unknown): CallbackResult {
    if (payload === null || payload === undefined) {
      const error = new Error('The callback has no payload')
      console.error('[MobileMoneyGateway] Callback processing error:', error)
      throw error
    }
    const result = ((payload as Body).Result ?? payload) as Body
    const resultCode = (result.ResultCode ?? '') as string | number
    return {
      resultCode,
      resultDescription: String(result.ResultDescription ?? ''),
      externalReference: String(result.ExternalReference ?? ''),
      amount: parseFloat(String(result.Amount)) || 0,
      accountNumber: String(result.AccountNumber ?? ''),
      isSuccess: resultCode === '0' || resultCode === 0,
    }
  }

  private async bearer(): Promise<Bearer> {
    await this.ensureAuthenticated()
    if (!this.accessToken) throw new Error('No access token available')
    return { Authorization: `Bearer ${this.accessToken}` }
  }

  /**
   * A token may be refused before it expires, for instance after another register asked for one. It is then replaced,
   * once.
   */
  private async ask(request: (bearer: Bearer) => Promise<GatewayAnswer>): Promise<GatewayAnswer> {
    const used = await this.bearer()
    const answer = await request(used)
    if (answer.status !== 401) return answer
    const { Authorization } = await this.bearer()
    if (Authorization === used.Authorization) await this.authenticate()
    return request(await this.bearer())
  }

  private async pay({ texts: [refused, failed], ...payment }: Payment): Promise<GatewayResult> {
    const { serviceId, phoneNumber, amount, referenceNumber, senderShortcode } = payment
    const { baseUrl, auth } = this.config
    try {
      const body = {
        ServiceId: serviceId,
        AccountNumber: phoneNumber,
        CurrencyCode: 'KES',
        ClientId: auth.clientId,
        ReferenceNumber: referenceNumber,
        Amount: amount,
        CurrentTimestamp: '',
        ...(senderShortcode !== undefined && { AdditionalInfo: { SenderShortcode: senderShortcode } }),
      }
      const { ok, status, text } = await this.ask(async (bearer) => {
        const signed = [serviceId, auth.clientId, phoneNumber, referenceNumber, amount] as const
        const signature = await this.generateSignature(...signed)
        return postToGateway(`${baseUrl}/pay`, body, { ...bearer, signature })
      })
      const data = parse(text)
      if (ok) return { success: true, data }
      return { success: false, error: messageOf(data, refused), statusCode: status, data }
    } catch (error) {
      return { success: false, error: messageOf(error, failed) }
    }
  }
}

export const mobileMoneyGatewayService = new MobileMoneyGatewayService(settings.kenyanGateway)

export const clearMobileMoneyAuthCache = (): Promise<void> =>
  mobileMoneyGatewayService.resetCachedCredentials()

/** Whether this installation has an account at the gateway. */
export function isKenyanGatewayConfigured(): boolean {
  const { baseUrl, auth } = settings.kenyanGateway
  return Boolean(
    baseUrl && ((auth.username && auth.password) || (auth.presetAccessToken && auth.presetApiKey)),
  )
}
