// A config plugin. It mends five faults of react-native-tcp-socket, each of which costs kitchen tickets.
const mendLibrary = require('./mend-library')

const inBackground = (work) => `executorService.execute(new Runnable() {
            @Override
            public void run() {
                ${work}
            }
        });`

const MENDS = {
  'TcpSocketClient.java': [
    // Two threads for every connection, never ended: a busy day would end with Android refusing the app another one.
    // These run their tasks in the same order, and end after five idle seconds.
    [
      'Executors.newSingleThreadExecutor()',
      'new java.util.concurrent.ThreadPoolExecutor(0, 1, 5, java.util.concurrent.TimeUnit.SECONDS, new java.util.concurrent.LinkedBlockingQueue<Runnable>())',
    ],
    // The app was not told of a lost connection.
    ['private boolean closed = true;', 'private boolean closed = false;'],
    // Connections went out over Android's default network: the mobile one, while the printer's own has no internet.
    [
      `if (network != null)
            network.bindSocket(socket);`,
      `if (network != null)
            network.bindSocket(socket);
        else
            bindToNetworkOf(context, remoteInetAddress);`,
    ],
    [
      '    public void startTLS(',
      `    /** Of the networks that reach the address without a router, the one with the narrowest range. */
    private void bindToNetworkOf(Context context, InetAddress address) {
        final android.net.ConnectivityManager manager = (android.net.ConnectivityManager) context.getSystemService(Context.CONNECTIVITY_SERVICE);
        Network nearest = null;
        int prefix = 0;
        for (Network candidate : manager.getAllNetworks()) {
            final android.net.LinkProperties link = manager.getLinkProperties(candidate);
            if (link == null) continue;
            for (android.net.RouteInfo route : link.getRoutes()) {
                final InetAddress router = route.getGateway();
                final int length = route.getDestination().getPrefixLength();
                if ((router == null || router.isAnyLocalAddress()) && length > prefix && route.matches(address)) {
                    nearest = candidate;
                    prefix = length;
                }
            }
        }
        try {
            if (nearest != null) nearest.bindSocket(socket);
        } catch (IOException e) {
            // A VPN may insist on carrying everything: then it does.
        }
    }

    public void startTLS(`,
    ],
    // There was no way to end a connection but to cut it off, with what the printer had not taken yet.
    [
      '    public ReadableMap getPeerCertificate() {',
      `    /** Says that nothing follows. Closes the socket when that was said before. */
    public void finish() {
        final Socket s = socket;
        try {
            if (s == null || s.isClosed()) return;
            if (s.isOutputShutdown()) destroy();
            else s.shutdownOutput();
        } catch (IOException e) {
            destroy();
        }
    }

    public ReadableMap getPeerCertificate() {`,
    ],
  ],
  'TcpSocketModule.java': [
    // All connections shared two threads: two printers that were off kept a third waiting.
    ['Executors.newFixedThreadPool(N_THREADS)', 'Executors.newCachedThreadPool()'],
    ['socketClient.destroy();', 'socketClient.finish();'],
    [
      `public void destroy(final Integer cId) {
        end(cId);`,
      `public void destroy(final Integer cId) {
        ${inBackground('getTcpClient(cId).destroy();')}`,
    ],
  ],
}

module.exports = mendLibrary(
  'react-native-tcp-socket',
  'android/src/main/java/com/asterinet/react/tcpsocket',
  MENDS,
)
