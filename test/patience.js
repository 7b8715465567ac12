// A real backend answers, on a machine that runs many tests at once: one second is not enough for `waitFor`. The
// library's main file would load React Native before a test can mock it.
require('@testing-library/react-native/build/config').configure({ asyncUtilTimeout: 25_000 })
