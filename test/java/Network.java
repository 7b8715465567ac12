package android.net;

import java.io.IOException;
import java.net.Socket;

public class Network {
    public boolean isRefused;
    public Socket bound;

    public void bindSocket(Socket socket) throws IOException {
        if (isRefused) throw new IOException("EPERM");
        bound = socket;
    }
}
