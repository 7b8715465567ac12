// The browser's private files for this site.

export async function openFolder(name: string): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory()
  return root.getDirectoryHandle(name, { create: true })
}

export async function listFileHandles(folder: string): Promise<FileSystemFileHandle[]> {
  const handles: FileSystemFileHandle[] = []
  for await (const handle of (await openFolder(folder)).values()) {
    if (handle.kind === 'file') handles.push(handle as FileSystemFileHandle)
  }
  return handles
}

/** Where expo-sqlite keeps SQLite's files. */
export const SQLITE_FOLDER = 'expo-sqlite'
