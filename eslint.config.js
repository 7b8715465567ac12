/**
 * Puts together the lint rules: shared presets, the project's own bans, and test settings. A ban
 * is a syntax selector with a message that names the way to go instead. Both lists of bans are
 * spread into a single `no-restricted-syntax` rule, because a later entry that sets the same rule
 * for a file replaces the earlier options and does not add to them. Prettier's preset stands last
 * so that it can switch off formatting rules set by the entries before it.
 */
const expo = require('eslint-config-expo/flat')
const prettier = require('eslint-config-prettier/flat')

/**
 * Gives one message to several selectors and returns an array, which callers spread: `refuse('No',
 * 'A', 'B')` becomes two option objects, for A and for B, both saying 'No'.
 */
const refuse = (message, ...selectors) => selectors.map((selector) => ({ selector, message }))
/**
 * Makes the text of a regular expression for use inside a selector: 'keys values' becomes
 * `/^(keys|values)$/`. The anchors keep `cart` from also matching `cartTotal`. Names need exactly
 * one space between them, as a second space would add an empty alternative.
 */
const oneOf = (names) => `/^(${names.split(' ').join('|')})$/`

/**
 * The space that ends the first string matters: without it `useSetCustomer` and `useSetDiscount`
 * would fuse into one name that matches neither.
 */
const cartHooks = oneOf(
  'useCart useCartActions useAddToCart useRemoveFromCart useUpdateCartItemQuantity useClearCart useSetCustomer ' +
    'useSetDiscount useSetCartNotes useSetPaymentMethod useGetCartTotal useGetCartItemCount',
)
/**
 * Looked for in three places: `useAppStore((s) => s.cart)`, `useAppStore.getState().cart`, and
 * `const { cart } = useAppStore()`.
 */
const cartMembers = oneOf(
  'cart addToCart removeFromCart updateCartItemQuantity clearCart setCustomer setDiscount setCartNotes ' +
    'setPaymentMethod getCartTotal getCartItemCount',
)

/**
 * Selectors go by names as written and know no types, so renaming a store, hook or function means
 * changing its name here too.
 */
const wrongWays = [
  ...refuse(
    "The app store's cart is not the one that is sold: use usePOSCart.",
    `ImportDeclaration[source.value=/useAppStore$/] > ImportSpecifier[imported.name=${cartHooks}]`,
    `CallExpression[callee.name='useAppStore'] MemberExpression[property.name=${cartMembers}]`,
    `MemberExpression[object.callee.object.name='useAppStore'][property.name=${cartMembers}]`,
    `VariableDeclarator:matches([init.callee.name='useAppStore'], [init.callee.object.name='useAppStore']) > ObjectPattern > Property[key.name=${cartMembers}]`,
  ),
  ...refuse(
    'It drops outbox rows without sending them: use syncService.syncDataForUser.',
    "ImportSpecifier[imported.name='findAndProcessSyncQueue']",
    "MemberExpression[property.name='findAndProcessSyncQueue']",
  ),
  ...refuse(
    'Before Android 11 it spends every tap on the field that listens for a scanner: keyboardShouldPersistTaps="handled".',
    "JSXOpeningElement[name.name=/^(ScrollView|FlashList|FlatList|SectionList)$/]:not(:has(JSXAttribute[name.name='keyboardShouldPersistTaps'], JSXSpreadAttribute))",
  ),
  ...refuse(
    'It hides properties to save a line: write them out.',
    'ObjectExpression > SpreadElement > ObjectExpression',
  ),
  ...refuse(
    'A persisted store hands itself in, or its copy may outlive the sign-out: resetAtSignOut(reset, useTheStore).',
    "Program:has(CallExpression[callee.name='persist']) CallExpression[callee.name='resetAtSignOut'][arguments.length=1]",
  ),
]

// Node and browsers have all of these, so no test would fail.
const lacking = (instead, selector) => refuse(`Android's engine lacks it: use ${instead}.`, selector)
/**
 * Works with `iteratorMethods`: `map.values().filter(f)` is refused, since `filter` is called
 * straight on an iterator. `[...map.values()].filter(f)` passes because its object is an array,
 * and `Object.values(x).map(f)` is exempt because it returns one.
 */
const givesIterator = oneOf('keys values entries matchAll')
const iteratorMethods = oneOf('map filter find some every reduce forEach flatMap take drop toArray')

const lackingOnAndroid = [
  ...lacking('[...list].sort()', "MemberExpression[property.name='toSorted']"),
  ...lacking(
    'a loop that fills a Map',
    "MemberExpression[object.name=/^(Object|Map)$/][property.name='groupBy']",
  ),
  ...lacking('new Promise()', "MemberExpression[object.name='Promise'][property.name='withResolvers']"),
  ...lacking('a loop with await', "MemberExpression[object.name='Array'][property.name='fromAsync']"),
  ...lacking('an array', "MemberExpression[object.name='Iterator']"),
  ...lacking(
    'the method of an array, as in [...map.values()].filter()',
    `MemberExpression[property.name=${iteratorMethods}][object.callee.property.name=${givesIterator}][object.callee.object.name!='Object']`,
  ),
]

// The order counts, as later entries win. An entry with nothing but `ignores` takes those paths
// out of linting altogether, while `ignores` beside `files` only narrows that one entry; this is
// how test files escape the bans and keep the other rules.
module.exports = [
  {
    ignores: ['dist*/', 'android/', '.expo/', 'playwright-report/', 'test-results/', 'src/types/database.ts'],
  },
  ...expo,
  {
    files: ['**/*.ts', '**/*.tsx'],
    rules: {
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'no-empty': ['error', { allowEmptyCatch: false }],
      eqeqeq: ['error', 'smart'],
    },
  },
  {
    files: ['**/*.tsx', 'src/**/*.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          paths: [
            {
              name: '@expo/vector-icons',
              message: "Import one set: '@expo/vector-icons/Ionicons'. The index ships 19 fonts.",
            },
            {
              name: 'date-fns',
              message: "Import one function: 'date-fns/format'. The index ships them all.",
            },
            {
              name: 'lucide-react-native',
              message: "Import one icon: 'lucide-react-native/icons/barcode'. The index adds 2 MB.",
            },
          ],
        },
      ],
      'no-restricted-properties': [
        'error',
        { object: 'Alert', property: 'alert', message: 'It shows nothing in a browser: use showAlert.' },
      ],
    },
  },
  {
    files: ['src/**/*.ts', 'src/**/*.tsx'],
    ignores: ['**/*.test.ts', '**/*.test.tsx', '**/*.node.ts'],
    rules: { 'no-restricted-syntax': ['error', ...wrongWays, ...lackingOnAndroid] },
  },
  {
    files: ['**/*.test.ts', '**/*.test.tsx', 'test/**', 'scripts/**', 'jest.setup.js'],
    languageOptions: {
      globals: {
        __dirname: 'readonly',
        jest: 'readonly',
        test: 'readonly',
        expect: 'readonly',
        describe: 'readonly',
        beforeEach: 'readonly',
        afterEach: 'readonly',
        beforeAll: 'readonly',
        afterAll: 'readonly',
      },
    },
    rules: { '@typescript-eslint/no-require-imports': 'off' },
  },
  prettier,
]
