// A browser has no secret store: whoever can run scripts on the page or open its profile can read these.
// The prefix keeps a secret apart from the value of the same name that it opens.
const PREFIX = 'secure:'

export const secureStore = {
  getItem: async (key: string) => localStorage.getItem(PREFIX + key),
  setItem: async (key: string, value: string) => localStorage.setItem(PREFIX + key, value),
  removeItem: async (key: string) => localStorage.removeItem(PREFIX + key),
}
