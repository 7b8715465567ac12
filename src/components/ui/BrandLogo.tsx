import { Platform } from 'react-native'
import Svg, { G, Path } from 'react-native-svg'
import { BRAND_ACCENT } from '@/constants/Colors'

const ASPECT = 17 / 45

const LOOKS = {
  white: { paper: '#ffffff', sign: BRAND_ACCENT, name: '#ffffff' },
  dark: { paper: BRAND_ACCENT, sign: '#ffffff', name: '#121212' },
}

interface BrandLogoProps {
  width?: number
  /** "white" for dark grounds, "dark" for light ones. */
  variant?: keyof typeof LOOKS
}

export function BrandLogo({ width = 120, variant = 'white' }: BrandLogoProps) {
  const { paper, sign, name } = LOOKS[variant]
  const round = { fill: 'none', strokeLinecap: 'round', strokeLinejoin: 'round' } as const
  return (
    <Svg
      accessible={Platform.OS === 'web' ? undefined : true}
      accessibilityRole="image"
      accessibilityLabel="Zolva"
      width={width}
      height={width * ASPECT}
      viewBox="0 0 529 200"
    >
      <Path d={RECEIPT} fill={paper} />
      <Path d="M48 62H102L48 128H102" stroke={sign} strokeWidth={19} {...round} />
      <G stroke={name} strokeWidth={17} {...round}>
        {LETTERS.map((letter) => (
          <Path key={letter} d={letter} />
        ))}
      </G>
    </Svg>
  )
}

const RECEIPT =
  'M18 14h114a14 14 0 0 1 14 14v142l-14.2 12-14.2-12-14.2 12-14.2-12-14.2 12-14.2-12-14.2 12-14.2-12-14.2 12L4 170V28a14 14 0 0 1 14-14z'

const LETTERS = [
  'M182 72H230L182 134H230',
  'M257 103a31 31 0 1 0 62 0a31 31 0 1 0-62 0',
  'M347 28V134',
  'M373 72L400 134L427 72',
  'M453 103a31 31 0 1 0 62 0a31 31 0 1 0-62 0M515 72V134',
]
