/*
 * Runs the update check and the install against a release API started for each test, with a spy in
 * place of the installer screen. Afterwards the API is closed and the cache emptied, so a test can
 * count requests and files from zero. The install tests read the cache directory to see what a
 * finished or failed download leaves behind.
 */
import { readdirSync, rmSync } from 'node:fs'

import { settings } from '@/constants/settings'
import { getCacheDirectory, installedPackage, systemScreens } from '@/services/platform/device/installer.node'
import { aPackage, startReleaseApi, type ReleaseApi } from '@test/releases'
import { until } from '@test/until'

import { downloadAndInstallApk, fetchLatestPosRelease } from '.'

const INVALID = 'The published update metadata is invalid. Re-upload the APK with a version like 2.0.1.'
const cache = getCacheDirectory()!
let api: ReleaseApi
let installer: jest.SpyInstance

beforeEach(async () => {
  api = await startReleaseApi()
  // The installer closes at once unless a test puts another promise in its place.
  installer = jest.spyOn(systemScreens, 'installer').mockResolvedValue()
  jest.spyOn(console, 'warn').mockImplementation()
})
afterEach(() => {
  jest.restoreAllMocks()
  // Names are joined to the directory without a separator, so its path must end in a slash. The
  // install builds its target in the same way.
  for (const name of readdirSync(cache)) rmSync(cache + name)
  return api.close()
})

describe('the check', () => {
  test('finds no release, then one in its normal form', async () => {
    expect(await fetchLatestPosRelease()).toBeNull()
    api.publish({ version: 'V2.1', notes: 'dropped' })
    // V2.1 loses its letter and gains a patch number, and notes is dropped because the schema does
    // not name it. The expected value is the release that publish returns, published only after
    // the fetch has been answered.
    expect(await fetchLatestPosRelease()).toEqual(api.publish({ version: '2.1.0' }))
    expect(api.requests[0]).toMatchObject({
      path: '/api/apks/user/latest',
      headers: { accept: 'application/json' },
    })
  })

  // An empty error text breaks the schema's minimum length and an HTML body is not JSON, so both
  // fall back to the status.
  test.each([
    [{ error: 'Storage is down' }, 'Storage is down'],
    [{ error: '' }, 'Update check failed with HTTP 500.'],
    ['<html>', 'Update check failed with HTTP 500.'],
  ])('a failure with %j says %j', async (body, message) => {
    api.answerWith(() => ({ status: 500, body }))
    await expect(fetchLatestPosRelease()).rejects.toThrow(message)
  })

  // The first release breaks two rules, and the message about the version wins. The others have a
  // good version and get the general message, "/file" because it is not an absolute URL.
  test.each([
    [{ version: '2.x', size: -1 }, 'Invalid app version "2.x". Use semantic versions like 2.0.1.'],
    [{ size: -1 }, INVALID],
    [{ size: undefined }, INVALID],
    [{ fileName: '' }, INVALID],
    [{ url: '/file' }, INVALID],
  ])('refuses a release with %j', async (over, message) => {
    api.publish(over)
    await expect(fetchLatestPosRelease()).rejects.toThrow(message)
  })

  test('names the setting that is missing', async () => {
    // Trimming leaves "/", and cutting trailing slashes leaves nothing, so this value counts as
    // missing.
    settings.releaseApiUrl = ' / '
    await expect(fetchLatestPosRelease()).rejects.toThrow(
      'EXPO_PUBLIC_RELEASE_API_URL is not configured for this build.',
    )
  })
})

describe('the install', () => {
  // Each character outside letters, digits, dot, plus and hyphen becomes one underscore, so "%2f"
  // turns into "_2f" and a backslash with "é" into two underscores. No slash remains that could
  // lead out of the cache.
  test.each([
    ['2.1.0-rc.1+7', 'zolva-pos-2.1.0-rc.1+7.apk'],
    ['1.0.0-x/../../files/y', 'zolva-pos-1.0.0-x_.._.._files_y.apk'],
    ['1.0.0-%2f\\é', 'zolva-pos-1.0.0-_2f__.apk'],
  ])('hands version %s over as %s, a second time too', async (version, name) => {
    await downloadAndInstallApk(api.publish({ version }))
    // The first run leaves its file in the cache, and the second must replace it under the same
    // name.
    await downloadAndInstallApk(api.publish({ version }))
    expect(installer.mock.calls).toEqual([[cache + name], [cache + name]])
    expect(readdirSync(cache)).toEqual([name])
  })

  // Without an announced length the total is not above zero, so no fraction is reported at all.
  test.each([
    { why: 'with', file: aPackage(), fractions: [1] },
    { why: 'without', file: { body: installedPackage }, fractions: [] },
  ])('progress $why an announced length', async ({ file, fractions }) => {
    const seen: number[] = []
    await downloadAndInstallApk(api.publish({}, file), (fraction) => seen.push(fraction))
    expect(seen).toEqual(fractions)
  })

  test.each([
    { why: 'another id', file: aPackage({ packageName: 'com.example.other' }) },
    { why: 'another certificate', file: aPackage({ certificates: ['other key'] }) },
    { why: 'one more certificate', file: aPackage({ certificates: ['release key', 'other key'] }) },
    { why: 'no certificate', file: aPackage({ certificates: [] }) },
    { why: 'no identity', file: { body: 'null' } },
    { why: 'a content that makes the reader fail', file: { body: '<html>' } },
  ])('a package with $why is deleted, and the installer never opens', async ({ file }) => {
    await expect(downloadAndInstallApk(api.publish({}, file))).rejects.toThrow('failed verification')
    expect(readdirSync(cache)).toEqual([])
    expect(installer).not.toHaveBeenCalled()
  })

  // Two empty lists would join to the same empty string and pass as equal, which is why the
  // comparison also asks for at least one certificate.
  test('two lists of no certificates are no match', async () => {
    jest.replaceProperty(installedPackage, 'certificates', [])
    await expect(downloadAndInstallApk(api.publish())).rejects.toThrow('failed verification')
  })

  test('a download that gives no file says so', async () => {
    await expect(downloadAndInstallApk(api.publish({}, { status: 204 }))).rejects.toThrow(
      'The APK download did not complete.',
    )
  })

  // The first install stays open until closeInstaller resolves its promise. The second call is
  // refused before it deletes or downloads anything, so there is still one request and one file.
  // Once the first has settled, the slot is free for another install.
  test('a second one leaves the checked file alone until the installer has closed', async () => {
    let closeInstaller = () => {}
    installer.mockImplementationOnce(() => new Promise<void>((resolve) => (closeInstaller = resolve)))
    const first = downloadAndInstallApk(api.publish())
    await until(async () => installer.mock.calls.length > 0)

    const forged = api.publish({}, aPackage({ certificates: ['other key'] }))
    await expect(downloadAndInstallApk(forged)).rejects.toThrow('An update is already being installed.')
    expect(api.requests).toHaveLength(1)
    expect(readdirSync(cache)).toHaveLength(1)

    closeInstaller()
    await first
    await downloadAndInstallApk(api.publish())
    expect(installer).toHaveBeenCalledTimes(2)
  })
})
