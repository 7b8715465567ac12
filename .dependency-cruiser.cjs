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

const pathOf = (folders) => folders.map((folder) => `^src/${folder}/`)

const oneWay = layers.slice(0, -1).map((layer, index) => ({
  name: `${layer.join(' and ')} stand below`,
  comment: 'Raise an event on one of the two buses, or pass a function in, to reach a higher layer.',
  severity: 'error',
  from: { path: pathOf(layer), pathNot: layer[0] === 'components' ? ['^src/components/ui/'] : [] },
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
      name: 'features meet at their door',
      comment: "Use what the other feature's index offers.",
      severity: 'error',
      from: { path: '^src/components/([^/]+)/' },
      to: {
        path: '^src/components/[^/]+/',
        pathNot: ['^src/components/($1|ui)/', '^src/components/[^/]+/index\\.tsx?$'],
      },
    },
    {
      name: 'the app knows no tools',
      severity: 'error',
      from: { path: '^src/', pathNot: '\\.test\\.tsx?$' },
      to: { path: '^(local-backend|supabase|test|e2e|bench|scripts)/' },
    },
    {
      name: 'no cycles',
      severity: 'error',
      from: {},
      to: { circular: true, viaOnly: { dependencyTypesNot: ['type-only'] } },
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
