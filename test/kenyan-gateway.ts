import './register-settings'

import { settings } from '@/constants/settings'

import { type RecordedRequest, type StandInAnswer, startStandIn } from './http-stand-in'

type Answering = (request: RecordedRequest) => StandInAnswer

/** The gateway's word on a payment. */
export const aResult = (reference: string, ResultCode: string | number, over: object = {}) => ({
  Result: { ResultCode, ResultDescription: `Result ${ResultCode}`, ExternalReference: reference, ...over },
})

/** Answers each status request with this result for the payment that was asked about. */
export const resultOf =
  (code: string): Answering =>
  ({ path }) => ({ body: aResult(path.split('/').at(-1)!, code) })

/**
 * The register's Kenyan gateway from now on. It accepts every payment and has no result yet, until `answers` is
 * changed.
 */
export async function startKenyanGateway() {
  const answers: Record<'token' | 'pay' | 'status', Answering> = {
    token: () => ({ body: { TokenDetails: { AccessToken: 'token-1', Key: 'key-1', ExpiresIn: '30' } } }),
    pay: () => ({ body: { transactionId: 'TX-1' } }),
    status: () => ({}),
  }
  const kindOf = ({ path }: RecordedRequest) =>
    path.includes('/oauth/') ? 'token' : path.includes('/status/') ? 'status' : 'pay'
  const standIn = await startStandIn((request) => answers[kindOf(request)](request))
  settings.kenyanGateway.baseUrl = `${standIn.url}/pg/v1`
  const account = { username: 'duka', password: 'sîri', presetAccessToken: '', presetApiKey: '' }
  Object.assign(settings.kenyanGateway.auth, account)
  const sent = (kind: keyof typeof answers) => standIn.requests.filter((request) => kindOf(request) === kind)
  return { answers, sent, close: standIn.close }
}

export type KenyanGateway = Awaited<ReturnType<typeof startKenyanGateway>>
