type Order = -1 | 0 | 1

interface ParsedVersion {
  core: number[]
  prerelease: string[]
}

const VERSION = /^v?(\d+(?:\.\d+){0,2})(?:-([^+]*))?(?:\+([^+]*)|$)/i

function split(value: string) {
  const [, numbers, prerelease = '', build = ''] = VERSION.exec(value.trim()) ?? []
  if (!numbers) return null
  return { core: [...numbers.split('.').map(Number), 0, 0].slice(0, 3), prerelease, build }
}

/** "V1.02-rc" becomes "1.2.0-rc". Null when it is no version. The texts after "-" and "+" may have any character. */
export function normalizeAppVersion(value: string): string | null {
  const version = split(value)
  if (!version) return null
  const { core, prerelease, build } = version
  return core.join('.') + (prerelease && `-${prerelease}`) + (build && `+${build}`)
}

function parseVersion(value: string): ParsedVersion | null {
  const version = split(value)
  return (
    version && { core: version.core, prerelease: version.prerelease ? version.prerelease.split('.') : [] }
  )
}

const compareNumbers = (a: number, b: number): Order => (a === b ? 0 : a < b ? -1 : 1)

const isNumeric = (identifier: string) => /^\d+$/.test(identifier)

function compareIdentifiers(a: string, b: string): Order {
  if (a === b) return 0
  if (isNumeric(a) && isNumeric(b)) return compareNumbers(Number(a), Number(b))
  if (isNumeric(a) || isNumeric(b)) return isNumeric(a) ? -1 : 1
  return a.localeCompare(b) < 0 ? -1 : 1
}

/** The first difference decides; without one, the longer list ranks higher. */
function compareLists<Item>(a: Item[], b: Item[], compare: (a: Item, b: Item) => Order): Order {
  const orders = a.slice(0, b.length).map((item, index) => compare(item, b[index]!))
  return orders.find((order) => order !== 0) ?? compareNumbers(a.length, b.length)
}

/** The precedence of semantic versions: 1 when `a` ranks above `b`. Throws when either is no version. */
export function compareAppVersions(a: string, b: string): Order {
  const left = parseVersion(a)
  const right = parseVersion(b)
  if (!left || !right) throw new Error(`Cannot compare invalid app versions: "${a}" and "${b}"`)

  const byCore = compareLists(left.core, right.core, compareNumbers)
  if (byCore !== 0) return byCore
  // A release ranks above its own prereleases.
  if (!left.prerelease.length || !right.prerelease.length) {
    return compareNumbers(right.prerelease.length, left.prerelease.length)
  }
  return compareLists(left.prerelease, right.prerelease, compareIdentifiers)
}

export const isReleaseNewer = (publishedVersion: string, installedVersion: string): boolean =>
  compareAppVersions(publishedVersion, installedVersion) === 1
