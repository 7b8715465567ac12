import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import '@test/register-settings'

import { createStartupMachine } from './machine'

test('a database that cannot open says so, and opens once its obstacle is gone', async () => {
  jest.spyOn(console, 'log').mockImplementation()
  jest.spyOn(console, 'error').mockImplementation()
  const folder = mkdtempSync(join(tmpdir(), 'register-'))
  const obstacle = join(folder, 'data')
  writeFileSync(obstacle, 'a file where the folder should be')
  process.env.REGISTER_DATA_DIR = obstacle

  const { state, initializeApp, retryInitialization } = createStartupMachine()
  await initializeApp()
  expect(state.getState()).toMatchObject({
    initState: 'error',
    error: expect.stringMatching(/^Failed to initialize database: .*exist/),
  })

  rmSync(obstacle)
  const opened = new Promise((resolve) =>
    state.subscribe(({ initState }) => initState === 'waiting-auth' && resolve(true)),
  )
  retryInitialization()
  await opened
  expect(state.getState()).toMatchObject({ error: null, retryCount: 1 })
})
