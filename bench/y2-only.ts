/*
 * Runs the offline sale measurement on its own, with node-variants loaded first.
 */
import './node-variants'
import { measureOfflineSale } from './offline-sale'
void measureOfflineSale()
