// Writes the types of all routes, as the bundler would. A link to a missing route then fails the type check.
import { mkdirSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'

import { root } from './install.mjs'

/** The generator is installed beneath Expo's command line. */
const from = (parent, name) => createRequire(parent.resolve(`${name}/package.json`))
const project = createRequire(import.meta.url)
const cli = from(from(project, 'expo'), '@expo/cli')

const { getTypedRoutesDeclarationFile } = cli('@expo/router-server/build/typed-routes/generate')
const { EXPO_ROUTER_CTX_IGNORE } = project('expo-router/_ctx-shared')
const { requireContext } = project('expo-router/internal/testing')

const routeFiles = requireContext(path.join(root, 'src/app'), true, EXPO_ROUTER_CTX_IGNORE)
const folder = path.join(root, '.expo/types')
mkdirSync(folder, { recursive: true })
writeFileSync(path.join(folder, 'router.d.ts'), getTypedRoutesDeclarationFile(routeFiles))
