import { playSeeds } from '../random-runs'

// `npm run evening -- 1 200`

void playSeeds(__dirname)
