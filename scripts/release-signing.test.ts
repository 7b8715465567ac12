const { versionCodeOf } = require('./release-signing')

test('the version code rises with the version, and a version without one is refused', () => {
  const codes: number[] = ['1.0.0', '1.0.9', '1.0.10', '1.2.0', '1.999.999', '2.0.0'].map(versionCodeOf)
  for (const [index, code] of codes.entries()) expect(code).toBeGreaterThan(codes[index - 1] ?? 0)
  expect(() => versionCodeOf('1.0.1000')).toThrow('three numbers')
})
