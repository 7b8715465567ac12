/** An open connection to a printer. In its texts every character stands for one byte. */
export interface Wire {
  /** Resolves when the system has the bytes: the printer may still be far behind. */
  write: (bytes: string) => Promise<void>
  /** Tells the printer that nothing follows. Most hang up once they have taken all. Missing where that cannot be told. */
  finish?: () => void
  close: () => void
}

export interface WireEvents {
  onData: (bytes: string) => void
  /** The printer has hung up, or with an error the connection is lost. On Android a lost one may stay silent. */
  onEnd: (error?: unknown) => void
}
