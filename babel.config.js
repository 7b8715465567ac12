module.exports = (api) => {
  const test = api.env('test')
  // Without it, a function that the compiler cannot read is silently left as it is, and draws all again at each change.
  const compiler = { panicThreshold: 'all_errors' }
  return {
    presets: [['babel-preset-expo', { 'react-compiler': compiler }]],
    plugins: test ? ['@babel/plugin-transform-dynamic-import'] : [],
  }
}
