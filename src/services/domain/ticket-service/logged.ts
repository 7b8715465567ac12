/** The operation, with its failures written to the log before they reach the caller. */
export const logged =
  <Args extends unknown[], Result>(failure: string, operation: (...args: Args) => Promise<Result>) =>
  (...args: Args): Promise<Result> =>
    operation(...args).catch((error) => {
      console.error(failure, error)
      throw error
    })
