import { settings } from '@/constants/settings'
import { supabase } from '@/services/platform/supabase'
import { isNoAnswer, reasonOf } from '@/utils/errors'

type SnippeMethod = 'mobile_money' | 'qr' | 'card'
const methods: readonly unknown[] = ['mobile_money', 'qr', 'card'] satisfies SnippeMethod[]

export interface SnippeSettings {
  apiKey: string
  baseUrl: string
  webhookUrl: string
  redirectUrl: string
  /** What a hosted checkout offers. */
  allowedMethods: SnippeMethod[]
}

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

function readMethods(value: unknown): SnippeMethod[] {
  const allowed = Array.isArray(value) ? value.filter((method) => methods.includes(method)) : []
  return allowed.length > 0 ? allowed : ['mobile_money', 'qr']
}

/** The account's own settings, as an operator has entered them; a text that is missing is empty. */
export async function readSnippeSettings(context: string): Promise<SnippeSettings> {
  const { data, error } = await supabase
    .from('payment_provider_settings')
    .select('config')
    .eq('country_code', 'TZ')
    .eq('context', context)
    .eq('provider', 'snippe')
    .maybeSingle()
  // Not the warning below: without an answer, the network is at fault and not the settings.
  if (isNoAnswer(error)) throw new Error(reasonOf(error))
  if (error) console.warn('[snippe-service] Unable to fetch provider settings:', error.message)
  const config = (data?.config ?? {}) as Record<string, unknown>
  return {
    apiKey: trimmed(config.api_key),
    baseUrl: trimmed(config.base_url) || settings.snippeApiUrl,
    webhookUrl: trimmed(config.webhook_url),
    redirectUrl: trimmed(config.redirect_url),
    allowedMethods: readMethods(config.allowed_methods),
  }
}
