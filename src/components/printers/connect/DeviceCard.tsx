/*
 * Draws one detected device with its signal, its status and a button to connect. Border, icon,
 * badge and button text are all derived from the device, its saved record and the selection. The
 * card keeps no state, and the tap is handed to the caller.
 */
import { Button } from '@/components/ui/Button'
import { Icon } from '@/components/ui/Icon'
import { colorOf, Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePalette } from '@/hooks/theme/usePalette'
import type { SavedPrinter } from '@/services/domain/printing'
import { type DetectedDevice, isRomesonZJ80UB } from '@/services/domain/printing/bluetooth/devices'

interface DeviceCardProps {
  device: DetectedDevice
  /**
   * Left undefined for a device that is not among the saved printers.
   */
  saved?: SavedPrinter
  isSelected: boolean
  onConnect: () => Promise<void>
}

/**
 * The first match wins, so what is saved outranks what was detected: a likely thermal printer with
 * a saved record that is not connected reads "Already Added", not "Thermal printer".
 */
function getDeviceStatus(device: DetectedDevice, saved?: SavedPrinter) {
  if (saved?.isConnected) return { label: 'Connected', tone: 'success' } as const
  if (saved) return { label: 'Already Added', tone: 'warning' } as const
  if (device.isLikelyThermalPrinter) return { label: 'Thermal printer', tone: 'primary' } as const
  return { label: 'Available', tone: 'muted' } as const
}

export function DeviceCard({ device, saved, isSelected, onConnect }: DeviceCardProps) {
  const { name, address, rssi, bonded, detectionScore, isLikelyThermalPrinter: isLikely } = device
  const palette = usePalette()
  const isTablet = useIsTablet()
  // Selection comes before saved, and saved before likely. With none of them the value is false,
  // and the card keeps its default border.
  const border = isSelected ? 'primary' : saved ? 'warning' : isLikely && 'success'
  // A saved device reads "Reconnect" even if the scan does not report it as bonded, which fits
  // useNewPrinter, where a saved printer also counts as paired.
  const action = saved ? 'Reconnect' : bonded ? 'Connect' : 'Pair'
  // The spoken label adds the device name, since several cards may show the same word.
  const button = (
    <Button compact icon="link" label={action} accessibilityLabel={`${action} ${name}`} onPress={onConnect} />
  )
  // Without a signal value the address stands alone. The score badge needs a score above zero and
  // rounds it to one decimal: 2.46 reads "Score 2.5".
  return (
    <Card style={border && { borderColor: colorOf(border, palette) }}>
      <Row>
        <Icon name={isLikely ? 'print' : 'bluetooth'} size={28} tone={isLikely ? 'success' : 'primary'} />
        <Column fill gap="xs">
          <Label kind="strong" numberOfLines={1}>
            {name}
          </Label>
          <Label kind="caption" tone="muted">
            {rssi ? `${address} • RSSI ${rssi} dBm` : address}
          </Label>
          <Row wrap gap="xs">
            <StatusBadge {...getDeviceStatus(device, saved)} />
            {isRomesonZJ80UB(device) && <StatusBadge tone="plain" label="Romeson" />}
            {detectionScore > 0 && (
              <StatusBadge icon="sparkles" label={`Score ${detectionScore.toFixed(1)}`} />
            )}
          </Row>
        </Column>
        {isTablet && button}
      </Row>
      {!isTablet && button}
    </Card>
  )
}
