import { utf8ToBytes } from '@noble/hashes/utils.js'

import type { MobileMoneyGatewayConfig } from '@/constants/gateway-settings'
import { LargeSecureStore } from '@/services/platform/large-secure-store'
import { parseJsonRecord } from '@/utils/json'
import { createSingleFlight } from '@/utils/single-flight'

import { postToGateway } from '../gateway-fetch'

export interface Tokens {
  accessToken: string
  /** Signs payment requests. */
  apiKey: string
  /** Seconds. */
  expiresIn: number
}

const DAY_SECONDS = 86_400
const TOKEN_PATH = '/oauth/token?grant_type=client_credentials'
// No "@" in front: Android's secure store refuses such a name.
const STORED = ['mobile_money_access_token', 'mobile_money_api_key', 'mobile_money_token_expiry'] as const

export const base64Encode = (text: string): string => btoa(String.fromCharCode(...utf8ToBytes(text)))

/** The gateway has many spellings for each value. */
function readTokenAnswer(text: string) {
  const body = parseJsonRecord(text) ?? {}
  const details = Object(body.TokenDetails) as typeof body
  const first = (inDetails: string[], atTop: string[]) =>
    String(
      [...inDetails.map((name) => details[name]), ...atTop.map((name) => body[name])].find(Boolean) ?? '',
    )
  return {
    token: first(
      ['AccessToken', 'accessToken'],
      ['accessToken', 'access_token', 'token', 'Token', 'AccessToken'],
    ),
    key: first(['Key', 'key'], ['apiKey', 'api_key', 'key', 'Key', 'ApiKey', 'SecretKey', 'secret_key']),
    minutes: parseInt(first(['ExpiresIn'], ['ExpiresIn', 'expires_in', 'expiresIn']), 10) || 60,
  }
}

/** A gateway that answers without a token takes the account's credentials in its place. */
async function requestTokens({ baseUrl, auth }: MobileMoneyGatewayConfig): Promise<Tokens> {
  if (auth.presetAccessToken && auth.presetApiKey)
    return { accessToken: auth.presetAccessToken, apiKey: auth.presetApiKey, expiresIn: DAY_SECONDS }
  const credentials = base64Encode(`${auth.username}:${auth.password}`)
  const { ok, status, text } = await postToGateway(
    baseUrl + (auth.customAuthEndpoint || TOKEN_PATH),
    { ClientId: auth.clientId },
    { Accept: 'application/json', Authorization: `Basic ${credentials}` },
  )
  const { token, key, minutes } = readTokenAnswer(ok ? text : '')
  if (token) return { accessToken: token, apiKey: key || auth.password, expiresIn: minutes * 60 }
  // Without the answer's body, which may repeat the credentials.
  console.warn('[MobileMoneyGateway] No auth endpoint worked. Using direct credentials approach.', { status })
  // Not for long: the gateway may only have had a bad moment.
  return { accessToken: credentials, apiKey: auth.password, expiresIn: 60 }
}

/** The gateway's token and signing key: asked for when needed, and stored over a restart. */
export class GatewaySession {
  protected accessToken: string | null = null
  protected apiKey: string | null = null
  /** Epoch milliseconds; 0 without a token. */
  private tokenExpiry = 0
  private readonly authentication = createSingleFlight<Tokens>()
  private readonly restored = this.initialize()

  constructor(protected readonly config: MobileMoneyGatewayConfig) {}

  async initialize(): Promise<void> {
    try {
      const [accessToken = null, apiKey = null, expiry] = await Promise.all(
        STORED.map(LargeSecureStore.getItem),
      )
      this.setTokens(accessToken, apiKey, parseInt(expiry ?? '', 10) || 0)
      if ((accessToken || apiKey || expiry) && this.isTokenExpired()) await this.forget()
    } catch (error) {
      console.error('[MobileMoneyGateway] Failed to initialize:', error)
    }
  }

  isTokenExpired(): boolean {
    return Date.now() >= this.tokenExpiry
  }

  async ensureAuthenticated(): Promise<void> {
    await this.restored
    if (!this.accessToken || !this.apiKey || this.isTokenExpired()) await this.authenticate()
  }

  /** Throws when the gateway is out of reach. Nothing is stored then, so the next payment asks again. */
  authenticate(): Promise<Tokens> {
    return this.authentication.run(async () => {
      try {
        const tokens = await requestTokens(this.config)
        await this.setManualTokens(tokens.accessToken, tokens.apiKey, tokens.expiresIn)
        return tokens
      } catch (error) {
        console.error('[MobileMoneyGateway] Authentication error:', error)
        throw error
      }
    })
  }

  async setManualTokens(accessToken: string, apiKey: string, expiresIn = DAY_SECONDS): Promise<void> {
    await this.restored
    this.setTokens(accessToken, apiKey, Date.now() + expiresIn * 1000)
    const values = [accessToken, apiKey, String(this.tokenExpiry)]
    await Promise.all(STORED.map((name, index) => LargeSecureStore.setItem(name, values[index]!)))
  }

  async clearStoredCredentials(): Promise<void> {
    await this.restored
    await this.forget()
  }

  resetCachedCredentials(): Promise<void> {
    console.log('[MobileMoneyGateway] Clearing cached auth credentials')
    return this.clearStoredCredentials()
  }

  private setTokens(accessToken: string | null, apiKey: string | null, tokenExpiry: number): void {
    this.accessToken = accessToken
    this.apiKey = apiKey
    this.tokenExpiry = tokenExpiry
  }

  private async forget(): Promise<void> {
    this.setTokens(null, null, 0)
    await Promise.all(STORED.map(LargeSecureStore.removeItem))
  }
}
