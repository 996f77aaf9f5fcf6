import { requireSession, type Session } from '@platform/server/account/sessions';
import { isDrawable } from '@platform/server/drawable';
import { type FileLimit, type ReceivedFile, receiveFile } from '@platform/server/objects/receiveFile';
import type { Platform } from '@platform/server/platform';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { ZodType } from 'zod';
import { type Budget, TOO_FREQUENT, UPLOAD_BUDGET } from './budgets';
import { GUEST_JSON_LIMIT, JSON_LIMIT, jsonOf } from './jsonBody';
import { badRequest, notAllowed, Refusal } from './refusal';

/** Whoever asks without having signed in. */
export interface Visitor {
  ip: string;
  userAgent: string;
}

/** The signed-in user of a request, known by the token alone. */
export interface Caller extends Visitor {
  userID: string;
  isAdmin: boolean;
  session: Session;
}

interface Options {
  /** what one caller may ask; see `USUAL_BUDGET` */
  budget?: Budget;
  /** takes texts that are longer than a message, since they are shown to nobody else */
  anyLength?: boolean;
}

interface UserOptions extends Options {
  /** Answered even to somebody who must change the password first. */
  whenForced?: boolean;
}

/** More than any app asks for, and little enough to keep one caller from slowing down the others. */
const USUAL_BUDGET: Budget = [[300, 10_000, TOO_FREQUENT]];

type Answer<Body, Who, Data> = (body: Body, who: Who) => Data | Promise<Data>;

export const envelope = (data: unknown = {}) => ({ errCode: 0, errMsg: '', errDlt: '', data });

export const tokenOf = (request: FastifyRequest) => {
  const { token } = request.headers;
  return typeof token === 'string' ? token : '';
};

/** The kinds of calls of the business API: for anybody, for signed-in users, for operators; and files of signed-in users. */
export function createEndpoints(app: FastifyInstance, platform: Platform) {
  const { budgets } = platform;
  const visitorOf = (request: FastifyRequest): Visitor => ({
    ip: request.ip,
    userAgent: request.headers['user-agent'] ?? '',
  });

  const callerOf = (request: FastifyRequest, whenForced = false): Caller => {
    const { user, ...session } = requireSession(platform.db, tokenOf(request));
    if (user.mustChangePassword && !whenForced) throw new Refusal(20904, 'The password must be changed first');
    return { ...visitorOf(request), userID: session.userID, isAdmin: user.role === 'admin', session };
  };

  const add = <Body, Who, Data>(
    path: string,
    schema: ZodType<Body>,
    identify: (request: FastifyRequest) => Who,
    keyOf: (who: Who) => string,
    answer: Answer<Body, Who, Data>,
    { budget = USUAL_BUDGET, anyLength = false, bodyLimit = JSON_LIMIT }: Options & { bodyLimit?: number },
  ) => {
    const answerNow = (request: FastifyRequest, who: Who) => {
      const body = schema.parse(jsonOf(request) ?? {});
      if (!anyLength && !isDrawable(body)) throw badRequest('A text or number is too large');
      return answer(body, who);
    };
    app.post(`/api${path}`, { bodyLimit }, async (request) => {
      const key = keyOf(identify(request));
      budgets.spend(`${path} ${key}`, budget);
      await budgets.turnOf(key);
      // the session may have ended while this waited for its turn
      return envelope(await budgets.counted(key, () => answerNow(request, identify(request))));
    });
  };

  return {
    open<Body, Data>(path: string, schema: ZodType<Body>, answer: Answer<Body, Visitor, Data>, options: Options = {}) {
      add(path, schema, visitorOf, (visitor) => visitor.ip, answer, { ...options, bodyLimit: GUEST_JSON_LIMIT });
    },

    user<Body, Data>(
      path: string,
      schema: ZodType<Body>,
      answer: Answer<Body, Caller, Data>,
      options: UserOptions = {},
    ) {
      const identify = (request: FastifyRequest) => callerOf(request, options.whenForced);
      add(path, schema, identify, (caller) => caller.userID, answer, options);
    },

    /** A signed-in user sends a form with one file. */
    upload<Data>(
      path: string,
      limit: FileLimit,
      answer: (received: ReceivedFile, caller: Caller) => Promise<Data>,
      { budget = UPLOAD_BUDGET }: Options = {},
    ) {
      app.post(`/api${path}`, async (request) => {
        const caller = callerOf(request);
        budgets.spend(`${path} ${caller.userID}`, budget);
        return envelope(await receiveFile(platform, request, limit, (received) => answer(received, callerOf(request))));
      });
    },

    admin<Body, Data>(path: string, schema: ZodType<Body>, answer: Answer<Body, Caller, Data>, options: Options = {}) {
      const identify = (request: FastifyRequest) => {
        const caller = callerOf(request);
        if (!caller.isAdmin) throw notAllowed('Only for operators');
        return caller;
      };
      add(path, schema, identify, (caller) => caller.userID, answer, options);
    },
  };
}

export type Endpoints = ReturnType<typeof createEndpoints>;
