import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '../../../../test/owner-session'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { syncOfflineData } from '@/services/sync/offline-data-sync'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'

import { aVariation, anItem } from '../../../../test/catalog'
import { generateClientTxnId } from './payment-record'
import {
  recordMorePaymentOption,
  recordSplitPayment,
  storeCardPaymentInfo,
  storeCashPaymentInfo,
  storeCreditSalePayment,
  storeMobilePaymentInfo,
} from './record-sale'

let owner: string
let shop: string
