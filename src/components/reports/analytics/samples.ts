/** Transactions and loan. Every tab takes as many of them as it has labels. */
const AMOUNTS = [
  [4_000_000, 2_550_000],
  [5_000_000, 1_540_000],
  [7_500_000, 1_250_000],
  [3_000_000, 2_200_000],
  [6_000_000, 1_540_000],
  [6_500_000, 1_300_000],
  [6_500_000, 1_300_000],
] as const

const pairsOf = (...labels: string[]) => labels.map((label, index) => ({ label, values: AMOUNTS[index]! }))

export const SAMPLE_PAIRS = {
  Weekly: pairsOf('Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'),
  Monthly: pairsOf('Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun'),
  Extended: pairsOf('2022', '2023', '2024', '2025'),
}

export type SamplePeriod = keyof typeof SAMPLE_PAIRS

export const SAMPLE_AXIS = {
  top: 8_000_000,
  marks: [
    { label: '0', value: 0 },
    { label: '1M', value: 1_000_000 },
    { label: '4M', value: 4_000_000 },
    { label: '8M', value: 8_000_000 },
  ],
}

export const SAMPLE_TILES = [
  { caption: 'Transactions', value: 'TZS 8,670,200', icon: 'wallet-outline', tone: 'primary' },
  { caption: 'Qualified Loan', value: 'TZS 524,340', icon: 'school-outline', tone: 'muted' },
  { caption: 'Mobile Payments', value: 'TZS 2,430,000', icon: 'bookmarks-outline', tone: 'muted' },
  { caption: 'Card Payments', value: 'TZS 670,000', icon: 'card-outline', tone: 'primary' },
] as const
