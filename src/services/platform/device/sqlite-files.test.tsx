import { Directory, File } from 'expo-file-system'

const folder = 'file:///mock/document/SQLite'
jest.mock('expo-sqlite', () => ({ defaultDatabaseDirectory: '/mock/document/SQLite' }))

test('on a device: files are listed, read whole, renamed and removed', async () => {
  const { sqliteFiles } = jest.requireActual<typeof import('./sqlite-files')>('./sqlite-files.ts')
  expect(await sqliteFiles.list('one.db')).toEqual([])

  new Directory(folder).create()
  const content = Uint8Array.from({ length: 150_000 }, (_, index) => index % 251)
  for (const name of ['one.db', 'one.db-wal', 'two.db']) {
    const file = new File(folder, name)
    file.create()
    file.write(content)
  }
  await sqliteFiles.rename('one.db', 'one.db.damaged-1')
  expect((await sqliteFiles.list('one.db')).sort()).toEqual(['one.db-wal', 'one.db.damaged-1'])
  expect(Buffer.from(await sqliteFiles.read('one.db.damaged-1')).equals(content)).toBe(true)
  await sqliteFiles.remove('one.db-wal')
  expect(await sqliteFiles.list('one.db')).toEqual(['one.db.damaged-1'])
})
