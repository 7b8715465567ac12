import { json, type Context, type Service, type ServiceRequest } from '../service'
import { notFound, toStorageError } from './errors'
import { openFiles, type Files } from './files'
import { uploadObject } from './upload'

interface ObjectRow {
  name: string
  id: string | null
  created_at: Date | null
  updated_at: Date | null
  metadata: { mimetype: string; cacheControl: string; eTag: string } | null
}

interface Shelf {
  database: Context['database']
  files: Files
}

/** The objects of a public bucket need no session. */
async function servePublicObject({ database, files }: Shelf, bucket: string, name: string) {
  const { rows } = await database.asPlatform((tx) =>
    tx.query<ObjectRow>(
      `select objects.* from storage.objects join storage.buckets on buckets.id = bucket_id
       where bucket_id = $1 and objects.name = $2 and public`,
      [bucket, name],
    ),
  )
  const metadata = rows[0]?.metadata
  if (!metadata) throw notFound('Object')
  return new Response(Buffer.from(await files.read(`${bucket}/${name}`)), {
    headers: {
      'content-type': metadata.mimetype,
      'cache-control': metadata.cacheControl,
      etag: metadata.eTag,
    },
  })
}

/** Removes the objects that the caller may see and delete. Returns only those. */
async function removeObjects(
  { database, files }: Shelf,
  { request, caller }: ServiceRequest,
  bucket: string,
) {
  const { prefixes } = (await request.json()) as { prefixes: string[] }
  const { rows } = await database.asCaller(caller, (tx) =>
    tx.query<ObjectRow>('delete from storage.objects where bucket_id = $1 and name = any($2) returning *', [
      bucket,
      prefixes,
    ]),
  )
  for (const { name } of rows) await files.remove(`${bucket}/${name}`)
  return json(rows)
}

/** The objects of one folder, and its folders as rows without an id. */
async function listFolder({ database }: Shelf, { request, caller }: ServiceRequest, bucket: string) {
  const asked = (await request.json()) as {
    prefix: string
    limit?: number
    offset?: number
    search?: string
  }
  const folder = asked.prefix.replace(/\/*$/, asked.prefix ? '/' : '')
  const { rows } = await database.asCaller(caller, (tx) =>
    tx.query<ObjectRow>(
      `select entry as name,
              case when is_object then id end as id,
              case when is_object then created_at end as created_at,
              case when is_object then updated_at end as updated_at,
              case when is_object then metadata end as metadata
       from (
         select distinct on (entry) split_part(substr(name, length($2) + 1), '/', 1) as entry,
                strpos(substr(name, length($2) + 1), '/') = 0 as is_object, id, created_at, updated_at, metadata
         from storage.objects where bucket_id = $1 and starts_with(name, $2)
         order by entry
       ) as entries
       where starts_with(entry, $3) order by entry limit $4 offset $5`,
      [bucket, folder, asked.search ?? '', asked.limit ?? 100, asked.offset ?? 0],
    ),
  )
  return json(rows)
}

export function createStorageService({ database, dataDir }: Context): Service {
  const shelf: Shelf = { database, files: openFiles(dataDir) }

  async function answer(ask: ServiceRequest): Promise<Response> {
    const { request, caller } = ask
    const [, area, ...parts] = ask.path.split('/').map(decodeURIComponent)
    const [first = '', ...rest] = parts
    if (area !== 'object') return json({ message: `Nothing answers at ${ask.path}` }, 404)
    if (first === 'public') return servePublicObject(shelf, rest[0] ?? '', rest.slice(1).join('/'))
    if (first === 'list') return listFolder(shelf, ask, rest[0] ?? '')
    if (request.method === 'DELETE') return removeObjects(shelf, ask, first)
    const isUpload = request.method === 'POST' || request.method === 'PUT'
    if (!isUpload || rest.length === 0) return json({ message: `Nothing answers at ${ask.path}` }, 404)
    const mayReplace = request.method === 'PUT' || request.headers.get('x-upsert') === 'true'
    return json(
      await uploadObject(shelf, { request, caller, bucket: first, name: rest.join('/'), mayReplace }),
    )
  }

  return async (ask) => {
    try {
      return await answer(ask)
    } catch (error) {
      const refusal = toStorageError(error)
      if (refusal) return refusal.toResponse()
      throw error
    }
  }
}
