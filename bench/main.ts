import './node-variants'

import { measureCatalogCommit } from './catalog-commit'
import { measureOfflineSale } from './offline-sale'

async function main() {
  await measureCatalogCommit()
  await measureOfflineSale()
}

void main()
