const aliases = { '^@/(.*)$': '<rootDir>/src/$1', '^@test/(.*)$': '<rootDir>/test/$1' }
const patience = '<rootDir>/test/patience.js'

// Many packages only have ES modules, so all but the tools are transformed.
const project = (displayName, testMatch, more = {}) => {
  const preset = `jest-expo/${displayName}`
  const babel = require(`${preset}/jest-preset.js`).transform['\\.[jt]sx?$']
  return {
    displayName,
    preset,
    testMatch,
    moduleNameMapper: aliases,
    transform: { '\\.mjs$': babel },
    transformIgnorePatterns: [
      '/node_modules/react-native-reanimated/plugin/',
      '/node_modules/(@react-native/babel-preset|@babel|@jest|jest-[^/]+|better-sqlite3)/',
    ],
    resolver: require.resolve('react-native-worklets/jest/resolver.js'),
    modulePathIgnorePatterns: ['<rootDir>/(dist|android)'],
    setupFilesAfterEnv: [patience],
    testEnvironment: '<rootDir>/test/environment.js',
    testEnvironmentOptions:
      displayName === 'android' ? { customExportConditions: ['require', 'react-native'] } : {},
    ...more,
  }
}

const setup = {
  setupFiles: ['<rootDir>/jest.setup.js'],
  setupFilesAfterEnv: [patience, '<rootDir>/test/register-settings.ts'],
}

// Node lets a process grow to gigabytes before it looks for memory to free. Several test runs would not fit side by side.
process.env.NODE_OPTIONS = `${process.env.NODE_OPTIONS ?? ''} --max-old-space-size=1600`

module.exports = {
  workerIdleMemoryLimit: '500MB', // what modules and screens of earlier tests leave behind
  testTimeout: 600_000, // only ends tests that hang
  projects: [
    // Screens and parts of them
    project('android', ['<rootDir>/src/**/*.test.tsx'], {
      ...setup,
      moduleNameMapper: { '/device/alert$': '<rootDir>/test/instant-alert.ts', ...aliases },
      // `device/` in its Node variants: real files, real random numbers
      moduleFileExtensions: ['node.ts', ...require('jest-expo/android/jest-preset.js').moduleFileExtensions],
    }),
    // The whole app, with `device/` in its Android variants
    project('android', ['<rootDir>/test/android/*.test.tsx'], {
      displayName: 'whole app',
      ...setup,
      setupFilesAfterEnv: [...setup.setupFilesAfterEnv, '<rootDir>/test/android/setup.ts'],
    }),
    // Everything else
    project('node', ['<rootDir>/{src,local-backend,supabase,scripts,test}/**/*.test.ts']),
  ],
}
