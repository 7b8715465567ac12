import { connect, sharingConnections } from './sqlite-connection'
import { openHandle } from './sqlite-expo'

export const openSqlite = sharingConnections(async (name) => {
  const writing = await openHandle(name)
  const reading = await openHandle(name, { useNewConnection: true })
  await reading.exec('PRAGMA busy_timeout = 5000')
  return connect(writing, reading)
})
