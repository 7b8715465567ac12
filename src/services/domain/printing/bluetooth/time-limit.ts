import { withTimeLimit } from '@/utils/time'

export const withTimeout = <Result>(work: Promise<Result>, ms: number, message: string): Promise<Result> =>
  withTimeLimit(work, ms, () => {
    throw new Error(message)
  })
