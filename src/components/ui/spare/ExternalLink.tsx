import { Link, type Href, type LinkProps } from 'expo-router'
import { openInAppBrowser } from '@/services/platform/device/links'

/** Opens its address in the in-app browser and leaves the current screen where it is. */
export function ExternalLink({ href, ...rest }: LinkProps) {
  return (
    <Link
      target="_blank"
      {...rest}
      href={href}
      onPress={(event) => {
        event.preventDefault()
        openInAppBrowser(addressOf(href)).catch((error: unknown) =>
          console.error('The browser did not open:', error),
        )
      }}
    />
  )
}

const addressOf = (href: Href) => (typeof href === 'string' ? href : href.pathname)
