// Android has all screens in the app itself.
export {}
