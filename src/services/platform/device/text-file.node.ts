import * as fs from 'node:fs'
import * as path from 'node:path'

/** The values of one store. They are in memory, and also in a file when `REGISTER_DATA_DIR` names a folder. */
export function openTextFile(name: string) {
  const folder = process.env.REGISTER_DATA_DIR
  const file = folder ? path.join(folder, `${name}.json`) : null
  const values = new Map<string, string>(
    file && fs.existsSync(file) ? Object.entries(JSON.parse(fs.readFileSync(file, 'utf8'))) : [],
  )
  const save = (change?: Record<string, string>) => {
    if (file) fs.writeFileSync(file, JSON.stringify({ ...Object.fromEntries(values), ...change }))
  }
  return {
    get: (key: string) => values.get(key),
    keys: () => [...values.keys()],
    set(key: string, value: string) {
      save({ [key]: value })
      values.set(key, value)
    },
    remove(key: string) {
      if (values.delete(key)) save()
    },
  }
}
