/**
 * The register's page is isolated, which its database needs. A second window could not talk to it. So the sign-in
 * page opens in this tab, and its return address starts the register again.
 */
export async function openAuthSession(page: string): Promise<null> {
  window.location.assign(page)
  return null
}
