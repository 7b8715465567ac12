import type { Transaction } from '@electric-sql/pglite'

export const quote = (name: string) => `"${name.replaceAll('"', '""')}"`

/** Values go to Postgres as texts. For a wrong boolean (type 16) the driver would throw an error of its own. */
const AS_SENT = { 16: String }

/** Collects the values of an SQL statement, so that none is part of its text, and numbers its tables. */
export class Statement {
  private readonly values: string[] = []
  private tables = 0

  bind(value: string): string {
    this.values.push(value)
    return `$${this.values.length}`
  }

  alias(): string {
    this.tables += 1
    return `t${this.tables}`
  }

  async run<T>(tx: Transaction, sql: string): Promise<T> {
    const { rows } = await tx.query<T>(sql, this.values, { serializers: AS_SENT })
    return rows[0]!
  }
}
