import type { Evening } from './play'

/** What a person reads about an evening that has ended wrong. */
export const tellEvening = ({ seed, story, wrongs }: Evening): string =>
  [`Evening ${seed}`, ...story, 'What is wrong:', ...wrongs.map((wrong) => `    ${wrong}`)].join('\n')
