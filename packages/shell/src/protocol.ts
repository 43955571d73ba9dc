/** The part of the DevTools protocol that the shell uses. */
interface Command<Parameters, Result = object> {
  readonly parameters: Parameters;
  readonly result: Result;
}
type Plain<Result = object> = Command<undefined, Result>;

export interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  readonly openerId?: string;
  readonly openerFrameId?: string;
}

export interface RemoteObject {
  readonly type: string;
  readonly value?: unknown;
  readonly objectId?: string;
}

interface Evaluation {
  readonly result: RemoteObject;
  readonly exceptionDetails?: { readonly text: string; readonly exception?: { readonly description?: string } };
}

interface EvaluationOptions {
  readonly awaitPromise?: boolean;
  readonly returnByValue?: boolean;
  readonly silent?: boolean;
  readonly userGesture?: boolean;
}

export interface WindowBounds {
  readonly left?: number;
  readonly top?: number;
  readonly width?: number;
  readonly height?: number;
  readonly windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

export interface HeaderEntry {
  readonly name: string;
  readonly value: string;
}

export interface Commands {
  'Browser.close': Plain;
  'Browser.getVersion': Plain<{ readonly product: string }>;
  'Browser.getWindowForTarget': Command<{ targetId: string }, { readonly windowId: number; readonly bounds: WindowBounds }>;
  'Browser.setWindowBounds': Command<{ windowId: number; bounds: WindowBounds }>;
  'Browser.setPermission': Command<{ origin: string; permission: { name: string }; setting: 'granted' | 'denied' }>;
  'Browser.setDownloadBehavior': Command<{ behavior: 'deny' | 'default'; eventsEnabled?: boolean }>;
  'Browser.cancelDownload': Command<{ guid: string }>;
  'DOM.getFileInfo': Command<{ objectId: string }, { readonly path: string }>;
  'Emulation.setDefaultBackgroundColorOverride': Command<{ color?: { r: number; g: number; b: number; a: number } }>;
  'Emulation.setFocusEmulationEnabled': Command<{ enabled: boolean }>;
  'Extensions.loadUnpacked': Command<{ path: string }, { readonly id: string }>;
  'Extensions.uninstall': Command<{ id: string }>;
  'Fetch.enable': Command<{ patterns: readonly { urlPattern: string; resourceType?: string }[] }>;
  'Fetch.continueRequest': Command<{ requestId: string; url?: string }>;
  'Fetch.failRequest': Command<{ requestId: string; errorReason: 'Aborted' | 'BlockedByClient' | 'Failed' }>;
  'Fetch.fulfillRequest': Command<{
    requestId: string;
    responseCode: number;
    responseHeaders: readonly HeaderEntry[];
    body?: string;
  }>;
  'Input.dispatchKeyEvent': Command<{ type: 'rawKeyDown'; commands: readonly string[] }>;
  'Page.addScriptToEvaluateOnNewDocument': Command<{ source: string; runImmediately?: boolean }>;
  'Page.bringToFront': Plain;
  'Page.close': Plain;
  'Page.crash': Plain;
  'Page.enable': Plain;
  'Page.handleJavaScriptDialog': Command<{ accept: boolean }>;
  'Page.navigate': Command<{ url: string }, { readonly loaderId?: string; readonly errorText?: string }>;
  'Page.reload': Plain;
  'Page.resetNavigationHistory': Plain;
  'Page.setLifecycleEventsEnabled': Command<{ enabled: boolean }>;
  'Runtime.addBinding': Command<{ name: string }>;
  'Runtime.callFunctionOn': Command<
    EvaluationOptions & { objectId: string; functionDeclaration: string; arguments?: readonly { value: unknown }[] },
    Evaluation
  >;
  'Runtime.enable': Plain;
  'Runtime.evaluate': Command<EvaluationOptions & { expression: string; contextId?: number }, Evaluation>;
  'Runtime.getProperties': Command<
    { objectId: string; ownProperties: boolean },
    { readonly result: readonly { readonly name: string; readonly value?: RemoteObject }[] }
  >;
  'Runtime.releaseObject': Command<{ objectId: string }>;
  'Runtime.runIfWaitingForDebugger': Plain;
  'Runtime.terminateExecution': Plain;
  'SystemInfo.getProcessInfo': Plain<{ readonly processInfo: readonly { readonly type: string; readonly id: number }[] }>;
  'Target.attachToTarget': Command<{ targetId: string; flatten: true }, { readonly sessionId: string }>;
  'Target.closeTarget': Command<{ targetId: string }>;
  'Target.createTarget': Command<{ url: string; hidden?: boolean }, { readonly targetId: string }>;
  'Target.detachFromTarget': Command<{ sessionId: string }>;
  'Target.setDiscoverTargets': Command<{ discover: boolean; filter: readonly { type: string }[] }>;
  'Target.setAutoAttach': Command<{
    autoAttach: boolean;
    waitForDebuggerOnStart: boolean;
    flatten: true;
    filter: readonly { type: string }[];
  }>;
}

export interface PausedRequest {
  readonly requestId: string;
  readonly request: {
    readonly url: string;
    readonly method: string;
    readonly headers: Readonly<Record<string, string>>;
    readonly postDataEntries?: readonly { readonly bytes?: string }[];
  };
  readonly frameId: string;
  readonly resourceType: string;
}

export interface Events {
  'Browser.downloadWillBegin': { readonly frameId: string; readonly guid: string; readonly url: string };
  'Fetch.requestPaused': PausedRequest;
  'Page.frameRequestedNavigation': { readonly frameId: string };
  'Page.frameStartedNavigating': { readonly frameId: string };
  'Page.javascriptDialogOpening': { readonly type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' };
  'Page.lifecycleEvent': { readonly frameId: string; readonly loaderId: string; readonly name: string };
  'Runtime.bindingCalled': { readonly name: string; readonly payload: string; readonly executionContextId: number };
  'Runtime.exceptionThrown': {
    readonly exceptionDetails: { readonly text: string; readonly exception?: { readonly description?: string } };
  };
  'Runtime.executionContextCreated': {
    readonly context: {
      readonly id: number;
      readonly origin: string;
      readonly auxData: { readonly frameId: string; readonly isDefault: boolean };
    };
  };
  'Runtime.executionContextDestroyed': { readonly executionContextId: number };
  'Runtime.executionContextsCleared': object;
  'Target.attachedToTarget': {
    readonly sessionId: string;
    readonly targetInfo: TargetInfo;
    readonly waitingForDebugger: boolean;
  };
  'Target.detachedFromTarget': { readonly sessionId: string };
  'Target.targetCrashed': { readonly targetId: string; readonly status: string; readonly errorCode: number };
}
