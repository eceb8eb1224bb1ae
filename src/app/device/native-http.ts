export interface NativeHttpOptions {
  method: 'get' | 'post' | 'head';
  data?: unknown;
  params?: Record<string, unknown>;
  headers?: Record<string, string>;
  serializer?: string;
  responseType?: 'json' | 'text';
  /** In milliseconds. */
  timeout?: number;
}

export interface NativeHttpResponse {
  status: number;
  data?: unknown;
  headers: Record<string, string>;
  url?: string;
  error?: string;
}

/** Requests that don't go through the web view, where its own are restricted. */
export abstract class DeviceNativeHttp {
  /** For all later requests to that host; "*" means every host. */
  abstract setHeader(host: string, name: string, value: string): void;

  abstract sendRequest(url: string, options: NativeHttpOptions): Promise<NativeHttpResponse>;
}
