export interface SqliteRunResult {
  changes: number
  lastInsertRowId: number
}

/**
 * An open SQLite file, the same on a device, in a browser and on Node. Values go to the `?` placeholders in
 * order: absent is NULL, true and false are 1 and 0, a list or record is its JSON text.
 */
export interface SqliteConnection {
  /** Runs a script: one or more statements without values. */
  exec(sql: string): Promise<void>
  run(sql: string, values?: readonly unknown[]): Promise<SqliteRunResult>
  /** For statements that only read. */
  all<Row>(sql: string, values?: readonly unknown[]): Promise<Row[]>
  first<Row>(sql: string, values?: readonly unknown[]): Promise<Row | null>
  /**
   * Keeps everything that the task writes, or nothing when it fails. Others' statements wait, or read the state
   * before it: inside, use only `tx`, a call on the outer connection would wait for itself. An `exclusive` of
   * `tx` undoes only its own part.
   */
  exclusive<T>(task: (tx: SqliteConnection) => Promise<T>): Promise<T>
}

/** What an open gives. After `close` it runs nothing more. */
export interface SqliteDatabase extends SqliteConnection {
  close(): Promise<void>
}
