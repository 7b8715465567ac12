const expo = require('eslint-config-expo/flat')
const prettier = require('eslint-config-prettier/flat')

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
