import '../../bench/node-variants'

import { playSentSeeds } from '../random-runs'
import { playDay } from './play'

playSentSeeds(playDay)
