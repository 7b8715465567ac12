import { Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'

import { HardwareInfo } from './device/HardwareInfo'

export const HardwareScreen = () => (
  <Screen title="Hardware" onBack={handleBack}>
    <HardwareInfo />
  </Screen>
)
