const descriptions = new Map(
  Object.entries({
    'Voda Lipa': 'Vodacom M-Pesa',
    'Airtel Lipa': 'Airtel Money',
    'Tigo Lipa': 'Tigo Pesa',
    Halotel: 'Halotel Money',
    'Selcom pay': 'Selcom Lipa',
    NMB: 'NMB Bank',
    CRDB: 'CRDB Bank',
    SELCOM: 'Selcom',
    ABSA: 'ABSA Bank',
    EXIM: 'EXIM Bank',
    DTB: 'DTB Bank',
    Stanbic: 'Stanbic Bank',
    PesaPal: 'PesaPal',
    'Airtel Money': 'Snippe mobile money push',
    'M-Pesa': 'Snippe mobile money push',
    'Mixx by Yas': 'Snippe mobile money push',
    Piki: 'Piki Delivery',
    'Duka Direct': 'Duka Direct',
    'Chat Soko': 'Chat Soko',
  }),
)

export const describeProvider = (name: string): string => descriptions.get(name) ?? 'Payment Provider'
