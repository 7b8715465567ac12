// Imports run one way: a layer may use itself and those before it.
const layers = [
  ['types'],
  ['constants'],
  ['utils'],
  ['services/platform'],
  ['store', 'services/domain'],
  ['services/sync', 'services/notifications'],
  ['services/app'],
  ['hooks'],
  ['components/ui'],
  ['components'],
  ['app'],
]

const tests = '\\.test\\.tsx?$'

const pathOf = (folders) => folders.map((folder) => `^src/${folder}/`)

const oneWay = layers.slice(0, -1).map((layer, index) => ({
  name: `${layer.join(' and ')} stand below`,
  comment: 'Raise an event on one of the two buses, or pass a function in, to reach a higher layer.',
  severity: 'error',
  // The test of a screen may open it by its route.
  from: { path: pathOf(layer), pathNot: layer[0] === 'components' ? ['^src/components/ui/', tests] : [] },
  to: {
    path: layers.slice(index + 1).flatMap(pathOf),
    // "components" as a layer contains the kit, which stands below the features.
    pathNot: index < layers.length - 3 ? [] : pathOf(layer),
  },
}))

module.exports = {
  forbidden: [
    ...oneWay,
    {
      name: 'subfolders of a feature are its own',
      comment: "Use one of the feature's top-level files, or move what is shared up there.",
      severity: 'error',
      // For a route, "$1" is "app", which is no feature: every subfolder is closed to it.
      from: { path: '^src/(?:components/)?([^/]+)/', pathNot: tests },
      to: { path: '^src/components/[^/]+/[^/]+/', pathNot: '^src/components/($1|ui)/' },
    },
    {
      name: 'no barrels',
      comment: 'Import the file itself: an index of a feature closes cycles.',
      severity: 'error',
      from: {},
      to: { path: '^src/components/.*/index\\.tsx?$' },
    },
    {
      name: 'screens reach data through services',
      comment: 'Make the query a function of a service.',
      severity: 'error',
      from: { path: '^src/(components|app)/', pathNot: tests },
      to: { path: '^src/services/platform/(supabase\\.ts$|database/|device/sqlite)' },
    },
    {
      name: 'the app knows no tools',
      severity: 'error',
      from: { path: '^src/', pathNot: tests },
      to: { path: '^(local-backend|supabase|test|e2e|bench|scripts)/' },
    },
    {
      name: 'no cycles',
      severity: 'error',
      from: {},
      to: { circular: true },
    },
    { name: 'resolvable', severity: 'error', from: {}, to: { couldNotResolve: true } },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    tsPreCompilationDeps: true,
    tsConfig: { fileName: 'tsconfig.json' },
    enhancedResolveOptions: {
      exportsFields: ['exports'],
      conditionNames: ['import', 'require', 'node', 'default', 'types'],
      extensions: ['.ts', '.tsx', '.js', '.json'],
    },
  },
}
