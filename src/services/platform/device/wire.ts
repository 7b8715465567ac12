/** An open connection to a printer. In its texts every character stands for one byte. */
export interface Wire {
  /** Resolves when the system has the bytes. The printer may still be far behind. */
  write: (bytes: string) => Promise<void>
  /**
   * Tells the printer that nothing follows. Most printers hang up when they have taken everything. Missing where a
   * connection cannot say so.
   */
  finish?: () => void
  close: () => void
}

export interface WireEvents {
  onData: (bytes: string) => void
  /** The printer has hung up or, with an error, the connection is lost. Android does not always report a lost one. */
  onEnd: (error?: unknown) => void
}
