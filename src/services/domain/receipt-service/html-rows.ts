import { escapeHtml } from '@/utils/html'

// The pieces of a page for an 80 mm roll. All that a customer reads goes through these, and is escaped here.

export const centred = (text = '', look = ''): string =>
  text && `<div class="centred ${look}">${escapeHtml(text)}</div>`

export const plain = (text: string, look = ''): string => `<div class="${look}">${escapeHtml(text)}</div>`

export const row = (left: string, right: string, look = ''): string =>
  `<div class="row ${look}"><span>${escapeHtml(left)}</span><span>${escapeHtml(right)}</span></div>`

export const rule = (mark: string): string => `<div class="rule">${mark.repeat(48)}</div>`

export const receiptDate = (date: Date): string =>
  date.toLocaleString('en-US', {
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  })
