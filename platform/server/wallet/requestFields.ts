import { z } from 'zod';
import { keyField } from './paymentContent';

export const WALLET_BUDGET = [[5, 1000, 20214]] as const;

/** Whoever flings through a long list asks for its pages quickly. */
export const LIST_BUDGET = [[20, 1000, 20214]] as const;

export const payerFields = { idempotencyKey: keyField, payTicket: z.string().max(200) };

export const pageFields = { pageNumber: z.int().min(1).max(1_000_000), showNumber: z.int().min(1).max(100) };
