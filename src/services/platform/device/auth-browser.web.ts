/**
 * The register's page is isolated for its database, so a second window could not answer it. The page takes this
 * tab, and its return address starts the register again as any link does.
 */
export async function openAuthSession(page: string): Promise<null> {
  window.location.assign(page)
  return null
}
