/*
 * Passes `playEvening` to `playSentSeeds`, once the node-variants import has run.
 */
import '../../bench/node-variants'

import { playSentSeeds } from '../random-runs'
import { playEvening } from './play'

playSentSeeds(playEvening)
