import { router } from 'expo-router'

import { PaymentFlowControllerImpl } from './payment-flow'

const log = jest.spyOn(console, 'log').mockImplementation()
const warn = jest.spyOn(console, 'warn').mockImplementation()
const replace = jest.spyOn(router, 'replace').mockImplementation()
beforeEach(() => jest.clearAllMocks())

test('all sheets close, newest first, then the tabs come, whatever fails', () => {
  const flow = new PaymentFlowControllerImpl()
  const closed: string[] = []
  flow.register('A', () => closed.push('the old A'))
  flow.register('B', () => {
    closed.push('B')
    throw new Error('gone already')
  })
  flow.register('C', () => closed.push('C'))
  flow.register('A', () => closed.push('A'))
  flow.unregister('C')
  flow.closeAll()
  expect(closed).toEqual(['B', 'A'])
  expect(warn).toHaveBeenCalledWith('[PaymentFlow] failed closing B', expect.any(Error))
  expect(log).toHaveBeenCalledWith('[PaymentFlow] closeAll called. reason=n/a modals=2')
  expect(replace).toHaveBeenCalledWith('/(auth)/(tabs)')
})

test('a step is one line of the log', () => {
  const flow = new PaymentFlowControllerImpl()
  const time = /^\[PaymentFlow\]\[\d{4}-\d\d-\d\dT[\d:.]+Z\] /
  flow.trace('new_sale_clicked')
  flow.trace('open_cash', { amount: 5 })
  const lines = log.mock.calls.map(([line]) => line as string)
  expect(lines.every((line) => time.test(line))).toBe(true)
  expect(lines.map((line) => line.replace(time, ''))).toEqual(['new_sale_clicked ', 'open_cash {"amount":5}'])

  const endless: Record<string, unknown> = {}
  endless.itself = endless
  flow.trace('open_cash', endless)
  expect(log).toHaveBeenLastCalledWith('[PaymentFlow] open_cash', endless)
})
