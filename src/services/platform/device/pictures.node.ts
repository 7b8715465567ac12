import type { PickedFile, PictureRequest } from '@/types/files'

import { pickFile } from './files.node'

export const pickPicture = (_request?: PictureRequest): Promise<PickedFile | null | 'refused'> => pickFile()
