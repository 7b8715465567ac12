import { randomUUID } from 'node:crypto'

import { anonymous, operator, signUpOwner } from '@test/backend'

const bytes = new Uint8Array([137, 80, 78, 71])
const png = { contentType: 'image/png' }

test('a picture is stored once and opens without a session', async () => {
  const { client } = await signUpOwner()
  const bucket = client.storage.from('pos')
  const path = `item-images/${randomUUID()}.jpg`

  const first = await bucket.upload(path, bytes, { contentType: 'image/jpg' })
  expect(first.data).toMatchObject({ path, fullPath: `pos/${path}` })
  const second = await bucket.upload(path, new Uint8Array([1]), png)
  expect(second.error).toMatchObject({ statusCode: '409', message: 'The resource already exists' })

  const { publicUrl } = anonymous().storage.from('pos').getPublicUrl(path).data
  const response = await fetch(publicUrl)
  expect(response.headers.get('content-type')).toBe('image/jpg')
  expect(new Uint8Array(await response.arrayBuffer())).toEqual(bytes)
  expect((await fetch(`${publicUrl}x`)).ok).toBe(false)
})

test('a browser sends its files as a form', async () => {
  const { client } = await signUpOwner()
  const bucket = client.storage.from('expense-attachments')
  const path = `expense-attachments/${randomUUID()} März.pdf`
  const { error } = await bucket.upload(path, new Blob([bytes], { type: 'application/pdf' }))
  expect(error).toBeNull()
  const response = await fetch(bucket.getPublicUrl(path).data.publicUrl)
  expect(response.headers.get('content-type')).toBe('application/pdf')
  expect(new Uint8Array(await response.arrayBuffer())).toEqual(bytes)
})

describe('an upload is refused', () => {
  test.each([
    ['of a text as a picture', 'pos', 'item-images/a.txt', 'text/plain', '415'],
    ['outside the folders of the rules', 'pos', 'elsewhere/a.png', 'image/png', '403'],
    ['into the logos of another account', 'pos', `business-logos/${randomUUID()}/a.png`, 'image/png', '403'],
    ['into a bucket that is not there', 'nowhere', 'a.png', 'image/png', '404'],
  ])('%s', async (_why, bucket, path, contentType, statusCode) => {
    const { client } = await signUpOwner()
    const { error } = await client.storage.from(bucket).upload(path, bytes, { contentType })
    expect(error).toMatchObject({ statusCode })
  })

  test('without a session', async () => {
    const { error } = await anonymous()
      .storage.from('pos')
      .upload(`item-images/${randomUUID()}.png`, bytes, png)
    expect(error).toMatchObject({ statusCode: '403' })
  })
})

test('an owner sees and removes the own logos only', async () => {
  const owner = await signUpOwner()
  const other = await signUpOwner()
  const folder = `business-logos/${owner.userId}`
  const path = `${folder}/1.png`
  const bucket = owner.client.storage.from('pos')
  await bucket.upload(path, bytes, png)

  expect((await other.client.storage.from('pos').remove([path])).data).toEqual([])
  expect((await other.client.storage.from('pos').list(folder)).data).toEqual([])
  expect((await bucket.list(folder)).data).toMatchObject([{ name: '1.png', metadata: { size: 4 } }])
  expect((await bucket.list('business-logos')).data).toMatchObject([{ name: owner.userId, id: null }])

  expect((await bucket.remove([path])).data).toMatchObject([{ name: path }])
  expect((await fetch(bucket.getPublicUrl(path).data.publicUrl)).ok).toBe(false)
})

test('only who may replace replaces', async () => {
  const bucket = operator().storage.from('pos')
  const path = `item-images/${randomUUID()}.png`
  await bucket.upload(path, bytes, png)
  expect((await bucket.upload(path, new Uint8Array([7]), { ...png, upsert: true })).error).toBeNull()
  const stored = await (await fetch(bucket.getPublicUrl(path).data.publicUrl)).arrayBuffer()
  expect(new Uint8Array(stored)).toEqual(new Uint8Array([7]))

  const { client } = await signUpOwner()
  const { error } = await client.storage.from('pos').upload(path, bytes, { ...png, upsert: true })
  expect(error).not.toBeNull()
})
