import { compareAppVersions, isReleaseNewer, normalizeAppVersion } from './app-version'

test.each<readonly [string, string | null]>([
  ['V2', '2.0.0'],
  [' v1.2 ', '1.2.0'],
  ['01.002.0003', '1.2.3'],
  ['1.2.3-rc.1+build.7', '1.2.3-rc.1+build.7'],
  ['1.2.3-', '1.2.3'],
  ['1.2.3+', '1.2.3'],
  ['1.2.3+a-b+c', '1.2.3+a-b'],
  ['1.2.3-beta-2', '1.2.3-beta-2'],
  ...['', 'V', 'VV1', '1.2.3.4', '1..2', '1.x', '-beta', '+1.2', 'V 1'].map((text) => [text, null] as const),
])('the normal form of %j is %j', (text, normal) => {
  expect(normalizeAppVersion(text)).toBe(normal)
})

test('every version ranks above those before it', () => {
  const ascending =
    '1.0.0-alpha 1.0.0-alpha.1 1.0.0-alpha.beta 1.0.0-beta 1.0.0-beta.2 1.0.0-beta.11 1.0.0-rc.1 1.0.0 1.0.1 1.1.0 1.9.0 1.10.0 2.0.0'.split(
      ' ',
    )
  ascending.forEach((a, i) =>
    ascending.forEach((b, j) => expect([a, b, compareAppVersions(a, b)]).toEqual([a, b, Math.sign(i - j)])),
  )
})

test.each([
  ['2.0', '2.0.0', false],
  ['1.0.0+9', '1.0.0+5', false],
  ['2.0.0-beta.1', '2.0.0', false],
  ['V2', '1.9.9', true],
])('%s is newer than %s: %s', (published, installed, isNewer) => {
  expect(isReleaseNewer(published, installed)).toBe(isNewer)
})

test('what is no version cannot be compared', () => {
  expect(() => isReleaseNewer('V2', '1.2.x')).toThrow('Cannot compare invalid app versions: "V2" and "1.2.x"')
})
