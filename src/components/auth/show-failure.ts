/*
 * Shows a failure as a toast, in the light theme's error colour.
 */
import { Colors } from '@/constants/Colors'
import { showToast } from '@/services/domain/app-functions'

export const showFailure = (text: string): void => void showToast(text, true, Colors.light.error)
