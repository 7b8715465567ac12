import { findLanding } from './landing'

test.each([
  { why: 'a restored session starts in the tabs', group: '(auth)', to: null },
  { why: 'signed in just now', group: '(no-auth)', to: '/(auth)/(tabs)' },
  { why: 'signed in, on no screen of the register', group: 'index', to: '/(auth)/(tabs)' },
  { why: 'an address that does not exist', group: '+not-found', to: null },
  { why: 'a new owner', group: '(auth)', isNewOwner: true, to: '/complete-profile' },
  { why: 'a new owner offline', group: '(auth)', isNewOwner: true, isOnline: false, to: '/(auth)/(tabs)' },
  { why: 'a reset link: the new password first', group: 'callback', to: null },
  { why: 'a code has signed in', group: '(no-auth)', screen: 'otp', to: null },
  { why: 'a recovery code: the new password first', group: '(no-auth)', screen: 'reset-password', to: null },
  { why: 'in the wizard already', group: '(auth)', screen: 'complete-profile', isNewOwner: true, to: null },
  { why: 'signed out', group: '(auth)', hasSession: false, to: '/(no-auth)/onboarding' },
  { why: 'about to sign in', group: '(no-auth)', hasSession: false, to: null },
  { why: 'a link that has yet to sign in', group: 'callback', hasSession: false, to: null },
])('$why: $to', ({ why: _, to, ...arrival }) => {
  expect(findLanding({ hasSession: true, isNewOwner: false, isOnline: true, ...arrival })).toBe(to)
})
