import { playSeeds } from '../random-runs'

// `npm run month -- 1 50`

void playSeeds(__dirname)
