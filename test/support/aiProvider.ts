import type { Anthropic } from '@anthropic-ai/sdk';
import type { ChatRequest, ChatResponse } from 'ollama';
import type { OpenAI } from 'openai';
import { Reply, StandInServer } from './standInServer';

/** A completion request, whichever wire format carried it. */
export interface Asked {
  system: string;
  text: string;
  images: Buffer[];
  maxTokens: number;
}

/** `cut` says that the model stopped at the token limit. */
type Answer = string | { cut: string };

type Transcript = Partial<OpenAI.Audio.TranscriptionVerbose>;

const bytes = (base64: string) => Buffer.from(base64, 'base64');

/** An AI provider that speaks the Anthropic, OpenAI and Ollama formats. The OpenAI one lies under `/v1`. */
export class AiProvider extends StandInServer {
  readonly asked: Asked[] = [];
  answer: (asked: Asked) => Answer | Promise<Answer> = () => 'ready';
  transcript: Transcript | Promise<Transcript> = { text: '' };
  /** The WAV bytes of every spoken text. */
  speech: Uint8Array = new Uint8Array();

  constructor() {
    super();
    this.route('POST /v1/messages', ({ json }) => this.anthropic(json));
    this.route('POST /v1/chat/completions', ({ json }) => this.openAi(json));
    this.route('POST /api/chat', ({ json }) => this.ollama(json));
    this.route('GET /v1/models', () => ({ data: [{ id: 'small' }, { id: 'large' }] }));
    this.route('GET /api/tags', () => ({ models: [{ name: 'small' }, { name: 'large' }] }));
    this.route('POST /v1/audio/transcriptions', () => this.transcript);
    this.route('POST /v1/audio/speech', () => new Reply(200, this.speech, { 'content-type': 'audio/wav' }));
  }

  /** The settings that point Dovra at it. */
  get settings() {
    return { provider: 'compatible', model: 'small', baseUrl: `${this.origin}/v1` } as const;
  }

  private async write(asked: Asked): Promise<{ text: string; cut: boolean }> {
    this.asked.push(asked);
    const answer = await this.answer(asked);
    return typeof answer === 'string' ? { text: answer, cut: false } : { text: answer.cut, cut: true };
  }

  private async anthropic(body: Anthropic.MessageCreateParams): Promise<Partial<Anthropic.Message>> {
    const parts = body.messages[0]!.content as Anthropic.ContentBlockParam[];
    const { text, cut } = await this.write({
      system: body.system as string,
      text: parts.find((part) => part.type === 'text')!.text,
      images: parts.flatMap((part) =>
        part.type === 'image' && part.source.type === 'base64' ? bytes(part.source.data) : [],
      ),
      maxTokens: body.max_tokens,
    });
    return {
      content: [
        { type: 'thinking', thinking: 'Let me see.', signature: '' },
        { type: 'text', text, citations: null },
      ],
      stop_reason: cut ? 'max_tokens' : 'end_turn',
    };
  }

  private async openAi(body: OpenAI.ChatCompletionCreateParams): Promise<Partial<OpenAI.ChatCompletion>> {
    const [system, user] = body.messages as [
      OpenAI.ChatCompletionSystemMessageParam,
      OpenAI.ChatCompletionUserMessageParam,
    ];
    const parts =
      typeof user.content === 'string' ? [{ type: 'text' as const, text: user.content }] : user.content;
    const { text, cut } = await this.write({
      system: system.content as string,
      text: parts.find((part) => part.type === 'text')!.text,
      images: parts.flatMap((part) =>
        part.type === 'image_url' ? bytes(part.image_url.url.split(',')[1]!) : [],
      ),
      maxTokens: (body.max_completion_tokens ?? body.max_tokens)!,
    });
    const message = { role: 'assistant', content: text, refusal: null } as const;
    return { choices: [{ index: 0, message, logprobs: null, finish_reason: cut ? 'length' : 'stop' }] };
  }

  private async ollama(body: ChatRequest): Promise<Partial<ChatResponse>> {
    const [system, user] = body.messages!;
    const { text, cut } = await this.write({
      system: system!.content,
      text: user!.content,
      images: ((user!.images ?? []) as string[]).map(bytes),
      maxTokens: body.options!.num_predict!,
    });
    return {
      message: { role: 'assistant', content: text },
      done: true,
      done_reason: cut ? 'length' : 'stop',
    };
  }
}
