/*
 * Loads node-variants for its effects, then hands playMonth to playSentSeeds.
 */
import '../../bench/node-variants'

import { playSentSeeds } from '../random-runs'
import { playMonth } from './play'

playSentSeeds(playMonth)
