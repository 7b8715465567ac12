import { backend } from './backend'

/** The newest first. */
export async function listMails(to: string): Promise<{ code: string; link: string }[]> {
  return (await fetch(`${backend.mailUrl}?to=${to}`)).json()
}

/** Where the link of the newest mail sends a browser. */
export async function followMailedLink(to: string): Promise<string> {
  const [mail] = await listMails(to)
  return (await fetch(mail!.link, { redirect: 'manual' })).headers.get('location')!
}
