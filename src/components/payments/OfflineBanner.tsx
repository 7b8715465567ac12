import { Notice } from '@/components/ui/Notice'

export function OfflineBanner({ message }: { message: string }) {
  return <Notice tone="warning" icon="cloud-offline-outline" text={message} />
}
