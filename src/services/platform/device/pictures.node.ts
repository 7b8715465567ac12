import type { PickedFile, PictureRequest } from '@/types/files'

import { pickFile } from './files.node'

export const takePendingPicture = (): Promise<PickedFile | null> => pickFile()

export const pickPicture = (_request?: PictureRequest): Promise<PickedFile | null | 'refused'> => pickFile()
