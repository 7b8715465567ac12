// A real backend answers, on a machine that may be busy: `waitFor` gives up only on what hangs. The
// library's main file would load React Native before a test can mock it.
require('@testing-library/react-native/build/config').configure({ asyncUtilTimeout: 60_000 })
