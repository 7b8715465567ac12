export interface SqliteRunResult {
  changes: number
  lastInsertRowId: number
}

/**
 * An open SQLite file, the same on a device, in a browser and on Node. Values fill the `?` in their order: undefined
 * becomes NULL, true and false become 1 and 0, a list or record becomes its JSON text.
 */
export interface SqliteConnection {
  /** Runs a script: one or more statements without values. */
  exec(sql: string): Promise<void>
  run(sql: string, values?: readonly unknown[]): Promise<SqliteRunResult>
  /** For statements that only read. */
  all<Row>(sql: string, values?: readonly unknown[]): Promise<Row[]>
  first<Row>(sql: string, values?: readonly unknown[]): Promise<Row | null>
  /**
   * A transaction: all that the task writes is stored, or nothing when it fails. Use only `tx` inside, as a call on
   * the outer connection would wait for itself. Others' writes wait, and others' reads see the state before. An
   * `exclusive` within `tx` undoes only its own part.
   */
  exclusive<T>(task: (tx: SqliteConnection) => Promise<T>): Promise<T>
}

export interface SqliteDatabase extends SqliteConnection {
  close(): Promise<void>
}
