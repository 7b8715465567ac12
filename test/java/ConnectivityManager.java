package android.net;

import java.util.LinkedHashMap;
import java.util.Map;

public class ConnectivityManager {
    public final Map<Network, LinkProperties> networks = new LinkedHashMap<>();

    public Network[] getAllNetworks() {
        return networks.keySet().toArray(new Network[0]);
    }

    public LinkProperties getLinkProperties(Network network) {
        return networks.get(network);
    }
}
