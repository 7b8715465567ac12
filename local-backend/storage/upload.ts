import { createHash, randomUUID } from 'node:crypto'

import type { BackendDatabase } from '../database'
import type { Claims } from '../tokens'
import { StorageError, notFound } from './errors'
import type { Files } from './files'

const LARGEST = 50 * 1024 * 1024

interface Upload {
  bytes: Uint8Array
  type: string
  cacheControl: string
}

/** Reads a plain body, or a form with one file. */
async function readUpload(request: Request): Promise<Upload> {
  const type = request.headers.get('content-type') ?? 'application/octet-stream'
  if (!type.startsWith('multipart/form-data')) {
    const cacheControl = request.headers.get('cache-control') ?? 'no-cache'
    return { bytes: new Uint8Array(await request.arrayBuffer()), type, cacheControl }
  }
  // React Native's global types lack the reading of forms.
  const form = (await request.formData()) as unknown as Map<string, string | Blob>
  const file = [...form.values()].find((value) => typeof value !== 'string')
  if (!file) throw new StorageError(400, 'invalid_request', 'The form holds no file')
  return {
    bytes: new Uint8Array(await file.arrayBuffer()),
    type: file.type || 'application/octet-stream',
    cacheControl: `max-age=${form.get('cacheControl') ?? 3600}`,
  }
}

const isAllowedType = (type: string, allowed: string[] | null) =>
  !allowed ||
  allowed.some((entry) => (entry.endsWith('/*') ? type.startsWith(entry.slice(0, -1)) : type === entry))

export async function uploadObject(
  { database, files }: { database: BackendDatabase; files: Files },
  upload: { request: Request; caller: Claims; bucket: string; name: string; mayReplace: boolean },
) {
  const { caller, bucket, name, mayReplace } = upload
  const { bytes, type, cacheControl } = await readUpload(upload.request)

  const { rows } = await database.asPlatform((tx) =>
    tx.query<{ file_size_limit: number | null; allowed_mime_types: string[] | null }>(
      'select file_size_limit, allowed_mime_types from storage.buckets where id = $1',
      [bucket],
    ),
  )
  const rules = rows[0]
  if (!rules) throw notFound('Bucket')
  if (bytes.length > (rules.file_size_limit ?? LARGEST))
    throw new StorageError(413, 'Payload too large', 'The object exceeded the maximum allowed size')
  const mimetype = type.split(';')[0]!.trim().toLowerCase()
  if (!isAllowedType(mimetype, rules.allowed_mime_types))
    throw new StorageError(415, 'invalid_mime_type', `mime type ${mimetype} is not supported`)

  const metadata = {
    eTag: `"${createHash('md5').update(bytes).digest('hex')}"`,
    size: bytes.length,
    mimetype: type,
    cacheControl,
    lastModified: new Date(),
    contentLength: bytes.length,
    httpStatusCode: 200,
  }
  const id = randomUUID()
  await database.asCaller(caller, async (tx) => {
    const replace = `on conflict (bucket_id, name) do update
      set metadata = excluded.metadata, owner = excluded.owner, owner_id = excluded.owner_id, updated_at = now()`
    // No `returning`, because whoever may add an object may not always read it.
    await tx.query(
      `insert into storage.objects (id, bucket_id, name, owner, owner_id, metadata)
       values ($1, $2, $3, $4::uuid, $4::uuid::text, $5) ${mayReplace ? replace : ''}`,
      [id, bucket, name, caller.sub ?? null, metadata],
    )
    await files.write(`${bucket}/${name}`, bytes)
  })
  return { Id: id, Key: `${bucket}/${name}` }
}
