import { playSeeds } from '../random-runs'

// `npm run till -- 1 200`

void playSeeds(__dirname)
